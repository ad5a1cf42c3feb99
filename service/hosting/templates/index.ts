/*
 * Offers the starter projects a new bot can be filled with. The source files are bundled as plain
 * text, keyed by path; `filesOf` cuts out one template's folder, and `TEMPLATES` runs it once per
 * name at load to list the file names beside the title and description.
 */
import type { ProjectTemplate } from '#common/records/studio';

/**
 * `?raw` keeps the scripts as text instead of running them, and `eager` gives the strings at once
 * rather than loaders. A file with another extension is not picked up.
 */
const FILES = import.meta.glob<string>('./*/**/*.{js,json,html,css}', { query: '?raw', import: 'default', eager: true });

/**
 * Keys are folder names as well as the names users type, so a new template needs both a folder and
 * an entry here.
 */
const NAMES = {
  echo: ['Эхо-бот', 'Отвечает тем же, что ему написали. С него легко начать'],
  shop: ['Магазин', 'Каталог с кнопками, счета и список заказов'],
  quiz: ['Викторина', 'Вопросы из файла, очки и лучшие игроки'],
  site: ['Мини-приложение', 'Сайт внутри чата, который говорит с ботом'],
};

/** The files of a template by path. The main file comes first. */
export function filesOf(name: string): Map<string, Buffer> {
  // The closing slash keeps `echo` from also matching a folder such as `echo2`. Cutting the prefix
  // turns `./shop/lib/catalog.js` into `lib/catalog.js`.
  const start = `./${name}/`;
  const found = Object.entries(FILES).filter(([path]) => path.startsWith(start));
  const files = found.map(([path, text]): [string, Buffer] => [path.slice(start.length), Buffer.from(text)]);
  // The comparison is -1 or 1 only if one side is `main.js`, and 0 otherwise, so the rest keep
  // their order. A Map remembers insertion order, which carries this through to `TEMPLATES`.
  return new Map(files.sort(([a], [b]) => Number(b === 'main.js') - Number(a === 'main.js')));
}

export const TEMPLATES: Record<string, ProjectTemplate> = Object.fromEntries(
  Object.entries(NAMES).map(([name, [title, desc]]) => [name, { title, desc, files: [...filesOf(name).keys()] }]),
);

/** The first script of a new bot. */
export const SAMPLE = FILES['./echo/main.js'];
