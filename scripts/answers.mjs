// Compares the answers that client tests write by hand with real ones from the service's tests.
import { readdirSync, readFileSync } from 'node:fs';
import { join, relative } from 'node:path';

const ROUTE = /'((?:GET|POST|PUT|PATCH|DELETE) \/api[^']*)'/g;

/** All requests of the service, as "GET /api/chats/:id". */
function routesOf(source) {
  // Fixed words come before parameters.
  return [...new Set([...source.matchAll(ROUTE)].map(([, route]) => route))]
    .sort((a, b) => a.split(':').length - b.split(':').length)
    .map((route) => ({ route, fits: new RegExp(`^${route.replace(/:\w+/g, '[^/]+')}$`) }));
}

/**
 * Lists what client tests expect and the service never does: unknown requests, and fields that no real answer had and that the
 * service's sources never mention.
 */
export function strangeAnswers(testResults) {
  const sources = readdirSync('service', { recursive: true, encoding: 'utf8' }).filter((name) => /(?<!\.test)\.ts$/.test(name));
  const source = sources.map((name) => readFileSync(join('service', name), 'utf8')).join('\n');
  const words = new Set(source.match(/\w+/g));
  const routes = routesOf(source);
  const nameOf = (request) => (request.startsWith('frame') ? request : routes.find(({ fits }) => fits.test(request))?.route);
  const real = new Map();
  const made = [];
  for (const { name, assertionResults } of testResults) {
    const file = relative('.', name);
    for (const line of assertionResults.flatMap(({ meta }) => meta?.answers ?? [])) {
      const [, request, field] = /^(\S+ \S+) (.*)$/.exec(line);
      const route = nameOf(request);
      if (!file.startsWith('service')) made.push({ file, request, route, field });
      else if (route) real.set(route, (real.get(route) ?? new Set()).add(field));
    }
  }
  const strange = new Set();
  for (const { file, request, route, field } of made) {
    if (!route && request.includes(' /api/')) strange.add(`${file}: nobody answers ${request}`);
    const fields = real.get(route);
    // Without any real value at this place, there is nothing to compare.
    const [, around, word] = /^(.*)\.([^.]*?)(?:\[\])*$/.exec(field) ?? [];
    const known = [...(fields ?? [])].some((one) => one.startsWith(`${around}.`));
    if (known && !fields.has(field) && !words.has(word)) strange.add(`${file}: ${route} never has ${field}`);
  }
  return [...strange].sort();
}
