// Lists what the parts of the client offer each other: screens, events and realtime frames, read from where each is declared.
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

const app = join(import.meta.dirname, '../www/app');
const read = (...path) => (existsSync(join(app, ...path)) ? readFileSync(join(app, ...path), 'utf8') : '');

/** The names that stand in an interface, of all its declarations in a file. */
const membersOf = (source, name) =>
  [...source.matchAll(new RegExp(`^( *)(?:export )?interface ${name}\\b.*\\n([\\s\\S]*?)^\\1}`, 'gm'))].flatMap(([, , body]) =>
    [...body.matchAll(/^ *(?:'([^']+)'|(\w+)|\[\w+: `([^`]+)`\]): /gm)].map(([, ...names]) => names.find(Boolean)),
  );

const show = (title, names) => names.length && console.log(`  ${title.padEnd(9)}${names.join('  ')}`);

console.log('core');
show('events', membersOf(read('core/events.ts'), 'Events'));
show('frames', membersOf(read('core/types/frames.ts'), 'ServerFrames'));

for (const family of readdirSync(join(app, 'views')).sort()) {
  const file = (name) => read('views', family, name);
  const openers = [...file('screens.ts').matchAll(/^export const (\w+) =\s+(notYet)?/gm)];
  console.log(family);
  show(
    'screens',
    openers.filter(([, , later]) => !later).map(([, name]) => name),
  );
  show(
    'to come',
    openers.filter(([, , later]) => later).map(([, name]) => name),
  );
  show(
    'tab',
    [...file('start.ts').matchAll(/registerTab\('(\w+)'/g)].map(([, tab]) => tab),
  );
  show('events', membersOf(file('types.ts'), 'Events'));
  show('frames', membersOf(file('types.ts'), 'ServerFrames'));
}
