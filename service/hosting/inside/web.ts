/*
 * Gives scripts a `fetch` that passes its request to `ask` and wraps the finished answer, and a
 * small router for requests to the bot's site. Handlers are registered by method and path, and
 * `serve` runs the first that fits. The whole body has arrived before `fetch` resolves, so `text`
 * and `json` only hand it out.
 */
import type { Site } from '../engine/talk';
import { ask } from './door';

/** `fetch`, which goes through the service, and the API of the bot's site. */

interface Init {
  method?: string;
  headers?: Record<string, string>;
  body?: unknown;
}

interface Got {
  status: number;
  headers: Record<string, string>;
  body: string;
  url: string;
}

export async function fetch(url: unknown, { method = 'GET', headers = {}, body }: Init = {}) {
  // Strings are sent unchanged, other values as JSON. Null is treated like a missing body.
  const sent = body === undefined || body === null || typeof body === 'string' ? body : JSON.stringify(body);
  const got = (await ask('fetch', String(url), { method, headers, body: sent ?? undefined })) as Got;
  return {
    ok: got.status >= 200 && got.status < 300,
    status: got.status,
    url: got.url,
    headers: { get: (name: string): string | null => got.headers[name.toLowerCase()] ?? null },
    text: async (): Promise<string> => got.body,
    // Text that isn't JSON rejects this promise, not the one of `fetch`.
    json: async (): Promise<unknown> => JSON.parse(got.body),
  };
}

type Handler = (request: Site & { params: Record<string, string> }, answer: { json: (value: unknown) => void }) => unknown;

/** `bot.http`: the API below `api/` of the bot's site. */
export class Http {
  /**
   * Kept in order of registration, which decides between patterns that fit the same path.
   */
  private doors: { method: string; pattern: RegExp; run: Handler }[] = [];

  private add(method: string, path: string, run: Handler): void {
    const parts = String(path).replace(/^\/+|\/+$/g, '');
    // Special characters are escaped first, or the groups made for parameters would be escaped
    // too. `/users/:id/` becomes `^users/(?<id>[^/]+)$`, which fits `users/7` with `id` "7", but
    // not `users/7/edit`.
    const plain = parts.replace(/[.*+?^${}()|[\]\\]/g, '\\$&').replace(/:(\w+)/g, '(?<$1>[^/]+)');
    this.doors.push({ method, pattern: new RegExp(`^${plain}$`), run });
  }

  get = (path: string, run: Handler): void => this.add('GET', path, run);
  post = (path: string, run: Handler): void => this.add('POST', path, run);

  /** Answers a request with the value given to `json`, or else with the returned one. */
  async serve(request: Site): Promise<{ found: boolean; value?: unknown }> {
    for (const { method, pattern, run } of this.doors) {
      // Patterns have no slash at their start, so `request.path` must come without one.
      const match = method === request.method && pattern.exec(request.path);
      if (!match) continue;
      // Wrapped in an object, so that even `json(undefined)` counts as an answer. The first call
      // wins, and later ones are ignored.
      let told: { value: unknown } | undefined;
      const answer = { json: (value: unknown) => void (told ??= { value }) };
      const given = await run({ ...request, params: { ...match.groups } }, answer);
      return { found: true, value: told ? told.value : given };
    }
    // No handler fits both method and path. This differs from a handler that returned undefined.
    return { found: false };
  }
}
