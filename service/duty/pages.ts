import { PER_PAGE } from '#common/limits';
import * as check from '../base/check';
import { type Sql, sql } from '../base/sql';

const MOST = 1000;

/** The size of a page. A client that reloads a list asks for as many as it had. */
export const countOf = (query: URLSearchParams): number =>
  Math.max(PER_PAGE.requests, check.number(query.get('count'), PER_PAGE.requests, MOST));

/**
 * A condition for a page of requests. Open ones come in order of arrival, decided ones newest first. `after` is the last id of the
 * page before.
 */
export function pageOf(query: URLSearchParams, statuses: readonly string[]): Sql {
  const status = check.oneOf(query.get('status') ?? statuses[0], statuses, 'Статус');
  const after = check.number(query.get('after'), 0);
  return status === statuses[0]
    ? sql`status = ${status} AND id > ${after} ORDER BY id LIMIT ${countOf(query)}`
    : sql`status = ${status} AND id < ${after || Number.MAX_SAFE_INTEGER} ORDER BY id DESC LIMIT ${countOf(query)}`;
}
