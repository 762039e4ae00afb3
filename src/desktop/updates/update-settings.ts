import { isOfficialDistribution, releaseTrackForBuildInfo } from '../../build-info.js';
import {
  corvaneEnvironmentFlag,
  corvaneEnvironmentValue,
  type Environment,
} from '../../environment.js';
import type { BuildInfo } from '../../types/build-info.js';
import type { DesktopMessageKey } from '../texts/desktop-messages.js';
import { type DevelopmentHandoffTarget, developmentHandoffTarget } from './development-handoff.js';
import {
  appUpdatePlatformKey,
  DEFAULT_UPDATE_CHANNEL,
  updateChannelForBuildInfo,
  type UpdateFeedAddress,
} from './feed.js';
import { OFFICIAL_MAC_TEAM_IDENTIFIER } from './mac/app-bundle.js';
import { isPortableWindowsApp } from './windows/layout.js';

/** What of the program and the machine decides on updates, fixed for a run. */
export interface UpdateSettings {
  /** The message that says why this build gets no updates; empty when it does. */
  readonly disabledReason: DesktopMessageKey | '';
  readonly isSupported: boolean;
  readonly handoffTarget: DevelopmentHandoffTarget | null;
  readonly releaseTrack: string;
  readonly feed: UpdateFeedAddress;
}

export function updateSettings({
  buildInfo,
  isPackaged,
  platform,
  arch,
  environment,
}: {
  readonly buildInfo: BuildInfo;
  readonly isPackaged: boolean;
  readonly platform: string;
  readonly arch: string;
  readonly environment: Environment;
}): UpdateSettings {
  const handoffTarget = developmentHandoffTarget({ buildInfo, isPackaged, platform });
  const trackChannel = handoffTarget?.channel ?? updateChannelForBuildInfo(buildInfo);
  const chosenChannel = isPackaged ? '' : corvaneEnvironmentValue(environment, 'UPDATE_CHANNEL');

  const disabledReason = (): DesktopMessageKey | '' => {
    if (handoffTarget) {
      // Without the team no package counts as official: each would be fetched, and none installed.
      return OFFICIAL_MAC_TEAM_IDENTIFIER === '' ? 'updates.disabledNoTrack' : '';
    }
    if (buildInfo.dev) return 'updates.disabledDevBuild';
    if (!isOfficialDistribution(buildInfo)) return 'updates.disabledSourceBuild';
    if (trackChannel === '') return 'updates.disabledNoTrack';
    const isEnabled = isPackaged || corvaneEnvironmentFlag(environment, 'ENABLE_UPDATES');
    return isEnabled ? '' : 'updates.disabledDevelopmentMode';
  };

  return {
    disabledReason: disabledReason(),
    isSupported:
      platform === 'darwin' || (platform === 'win32' && !isPortableWindowsApp(environment)),
    handoffTarget,
    releaseTrack: handoffTarget?.releaseTrack ?? releaseTrackForBuildInfo(buildInfo),
    feed: {
      baseUrl: corvaneEnvironmentValue(environment, 'UPDATE_BASE_URL') ?? '',
      channel: chosenChannel || trackChannel || DEFAULT_UPDATE_CHANNEL,
      platformKey: appUpdatePlatformKey({ platform, arch }),
    },
  };
}
