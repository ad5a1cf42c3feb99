import { merged as mergedValues } from '#common/merged';
import * as check from './check';
import type { Body } from './routes';

/**
 * What a form makes of the fields of `now`. It tells along what its sender had `seen` there: what they have left as it was, or
 * don't send at all, stays as others have set it meanwhile.
 */
export function merged(body: Body, now: object): Body {
  const seen = body.seen ? check.fields(body.seen, 'Форма') : {};
  const field = (name: string, value: unknown) => {
    if (!(name in body)) return value;
    return name in seen ? mergedValues(value, seen[name], body[name]) : body[name];
  };
  return Object.fromEntries(Object.entries(now).map(([name, value]) => [name, field(name, value)]));
}
