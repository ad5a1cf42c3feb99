import { isDeepStrictEqual } from 'node:util';
import * as check from '../base/check';
import type { Body } from '../base/routes';

const plain = (value: unknown): unknown => (typeof value === 'boolean' ? Number(value) : value);

/**
 * What a form brings for the fields of `now`. It comes whole, and tells along what its sender had `seen` there: what they
 * have left as it was stays as others of the staff have set it meanwhile.
 */
export function merged(body: Body, now: object): Body {
  const seen = body.seen ? check.fields(body.seen, 'Форма') : {};
  const isLeft = (name: string) => name in seen && isDeepStrictEqual(plain(body[name]), plain(seen[name]));
  return Object.fromEntries(Object.entries(now).map(([name, value]) => [name, isLeft(name) ? value : body[name]]));
}
