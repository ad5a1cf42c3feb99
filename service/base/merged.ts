import { merged as mergedValues } from '#common/merged';
import * as check from './check';
import type { Body } from './routes';

/**
 * The fields of `now` as a form changes them. The request brings along what the form had `seen`: fields that its sender didn't
 * change, or didn't send, keep what others have saved meanwhile.
 */
export function merged(body: Body, now: object): Body {
  const seen = body.seen ? check.fields(body.seen, 'Форма') : {};
  const field = (name: string, value: unknown) => {
    if (!(name in body)) return value;
    return name in seen ? mergedValues(value, seen[name], body[name]) : body[name];
  };
  return Object.fromEntries(Object.entries(now).map(([name, value]) => [name, field(name, value)]));
}
