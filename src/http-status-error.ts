/** A failure that the page is told about, with the status and the machine code of its answer. */
export class HttpStatusError extends Error {
  readonly statusCode: number;
  readonly code?: string;

  constructor(statusCode: number, message: string, code?: string, options?: ErrorOptions) {
    super(message, options);
    this.name = 'HttpStatusError';
    this.statusCode = statusCode;
    if (code !== undefined) this.code = code;
  }
}
