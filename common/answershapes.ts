import { afterEach } from 'vitest';

declare module 'vitest' {
  interface TaskMeta {
    /** The fields of all answers and frames in a test. */
    answers?: string[];
  }
}

const known = new Set<string>();
let fresh: string[] = [];

function fieldsOf(value: unknown, path: string): string[] {
  if (Array.isArray(value)) return value.flatMap((one) => fieldsOf(one, `${path}[]`));
  if (!value || typeof value !== 'object') return [];
  // Records keyed by id all have the same shape.
  return Object.entries(value).flatMap(([name, inner]) => {
    const field = `${path}.${/^-?\d+$/.test(name) ? '0' : name}`;
    return [field, ...fieldsOf(inner, field)];
  });
}

/**
 * Notes which fields an answer has. Client tests write their answers by hand, service tests get real ones, and `npm test` compares
 * both: otherwise a client could rely on a field that the service never sends.
 */
export function noteAnswer(request: string, data: unknown): void {
  for (const field of ['', ...fieldsOf(data, '')]) {
    const line = `${request.split('?')[0]} ${field}`;
    if (known.has(line)) continue;
    known.add(line);
    fresh.push(line);
  }
}

/** Passes the fields noted since the last test on to the reporter. Each test file calls this once. */
export const reportAnswers = (): void =>
  afterEach(({ task }) => {
    task.meta.answers = fresh;
    fresh = [];
  });
