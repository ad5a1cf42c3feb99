import { afterEach } from 'vitest';

declare module 'vitest' {
  interface TaskMeta {
    /** The fields of all answers and frames that came up in a test. */
    answers?: string[];
  }
}

const known = new Set<string>();
let fresh: string[] = [];

function fieldsOf(value: unknown, path: string): string[] {
  if (Array.isArray(value)) return value.flatMap((one) => fieldsOf(one, `${path}[]`));
  if (!value || typeof value !== 'object') return [];
  // Records by their ids are alike.
  return Object.entries(value).flatMap(([name, inner]) => {
    const field = `${path}.${/^-?\d+$/.test(name) ? '0' : name}`;
    return [field, ...fieldsOf(inner, field)];
  });
}

/**
 * Notes which fields an answer has. Client tests make their answers by hand, tests of the service get real ones, and
 * `npm test` compares the two: a client that believes in a field which never comes would pass its own tests.
 */
export function noteAnswer(request: string, data: unknown): void {
  for (const field of ['', ...fieldsOf(data, '')]) {
    const line = `${request.split('?')[0]} ${field}`;
    if (known.has(line)) continue;
    known.add(line);
    fresh.push(line);
  }
}

/** Hands over with each test what was noted since the one before. Each file of tests calls it. */
export const reportAnswers = (): void =>
  afterEach(({ task }) => {
    task.meta.answers = fresh;
    fresh = [];
  });
