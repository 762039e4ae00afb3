/*
 * Builds the error with which a faulty dataset query is refused.
 */
import { HttpStatusError } from '../../http-status-error.js';

export function datasetQueryError(message: string): HttpStatusError {
  return new HttpStatusError(400, message, 'dataset_query_invalid');
}
