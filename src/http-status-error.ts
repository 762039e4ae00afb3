/** A failure that the page is told about, with the status and the machine code of its answer. */
export class HttpStatusError extends Error {
  readonly statusCode: number;
  readonly code?: string;
  /** Further members of the answer. */
  readonly details: object;

  constructor(
    statusCode: number,
    message: string,
    code?: string,
    { details = {}, ...options }: ErrorOptions & { readonly details?: object } = {},
  ) {
    super(message, options);
    this.name = 'HttpStatusError';
    this.statusCode = statusCode;
    this.details = details;
    if (code !== undefined) this.code = code;
  }
}
