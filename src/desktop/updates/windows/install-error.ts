/** Failures of an installation that the user is told apart. */
export class WindowsInstallError extends Error {
  override readonly name = 'WindowsInstallError';

  constructor(
    readonly code:
      | 'WINDOWS_INSTALL_APP_RUNNING'
      /** The package has no folder of its own: all that lies beside it would be installed too. */
      | 'WINDOWS_INSTALL_AMONG_USER_FILES'
      /** The app's place holds neither the new version nor the old one. */
      | 'WINDOWS_INSTALL_RECOVERY_REQUIRED'
      | 'WINDOWS_INSTALL_LAUNCH_FAILED'
      | 'WINDOWS_INSTALL_LAUNCH_TIMEOUT',
    message: string,
    options?: ErrorOptions,
  ) {
    super(message, options);
  }
}
