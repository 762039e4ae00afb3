/** Lines of a file as stored, 1-based and inclusive. */
export interface SourceLineRange {
  readonly start: number;
  readonly end: number;
}

/** One line of a document's source, `number` counting from 1. */
export interface SourceLine {
  readonly number: number;
  readonly text: string;
}

/** A span of text in UTF-16 units, `to` exclusive. */
export interface TextRange {
  readonly from: number;
  readonly to: number;
}
