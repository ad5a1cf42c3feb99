/*
 * Stores themes that people make, lists the shared ones and counts who has installed them.
 * Requests that write a theme pass through `contents`, which checks the body, and changes and
 * deletions first go through `ownTheme`. Answers that show themes are built by `recordFor`, which
 * fits the stored row to the person asking. Installing records only a pair of theme and person.
 */
import { LENGTHS } from '#common/limits';
import type { ThemeData, ThemeRecord } from '#common/records/themes';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Call, OwnCall } from '../base/routes';
import { secret } from '../base/secret';
import type { Area, Service } from '../base/service';
import type { Step } from '../base/steps';
import { faceOf } from '../people/records';
import { checkLook } from './look';
import { seedThemes } from './seed';

/** Themes for the whole application, which people make and share. */

export interface ThemeRow {
  id: number;
  /**
   * The public name of a theme, used in its link and to install it. Changing and deleting go by
   * `id` instead.
   */
  slug: string;
  user_id: number;
  name: string;
  data: ThemeData;
  /** Whether it is in the catalogue. Others can be installed by their link. */
  listed: boolean;
  created_at: number;
}

declare module '../base/database' {
  interface Tables {
    themes: ThemeRow;
    theme_installs: { theme_id: number; user_id: number };
  }
}

/**
 * Deletions cascade twice: removing a user removes their themes, and with each theme its installs
 * by other people. The primary key starts with the theme, so finding a person's installs needs the
 * extra index.
 */
const steps: Step[] = [
  `CREATE TABLE themes (
     id INTEGER PRIMARY KEY AUTOINCREMENT,
     slug TEXT NOT NULL UNIQUE,
     user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
     name TEXT NOT NULL,
     data JSON NOT NULL,
     listed BOOL NOT NULL,
     created_at INTEGER NOT NULL
   );
   CREATE INDEX themes_by_user ON themes (user_id);
   CREATE TABLE theme_installs (
     theme_id INTEGER NOT NULL REFERENCES themes ON DELETE CASCADE,
     user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
     PRIMARY KEY (theme_id, user_id)
   ) WITHOUT ROWID;
   CREATE INDEX theme_installs_by_user ON theme_installs (user_id);`,
];

function start(service: Service): void {
  const { db, routes } = service;

  // The number of installs is counted anew for each record, so a list of 100 themes runs 100 such
  // counts.
  const recordFor = ({ me, site }: OwnCall, { id, slug, user_id, name, data, listed }: ThemeRow): ThemeRecord => ({
    id,
    slug,
    name,
    data,
    author: faceOf(service, db.get('users', user_id)!, me.id),
    installs: db.number`SELECT count(*) FROM theme_installs WHERE theme_id = ${id}`,
    public: listed,
    mine: user_id === me.id,
    link: `${site}/theme/${slug}`,
  });
  const bySlug = (slug: string): ThemeRow =>
    db.one<ThemeRow>`SELECT * FROM themes WHERE slug = ${slug}` ?? refuse(404, 'Такой темы нет: возможно, её удалили');
  // A theme of somebody else gets the same 404 as one that doesn't exist, so the answer doesn't
  // tell the two apart.
  const ownTheme = ({ me }: OwnCall, id: number): ThemeRow => {
    const theme = db.get('themes', id);
    return theme?.user_id === me.id ? theme : refuse(404, 'Среди ваших тем такой нет');
  };
  // Builds all three fields from the body, for a change as well as for a new theme. A change that
  // leaves out `public` therefore takes the theme out of the catalogue, as only a literal `true`
  // lists it.
  const contents = ({ body }: Call) => ({
    name: check.text(body.name, 'Название темы', LENGTHS.theme, 1),
    data: checkLook(body.data),
    listed: body.public === true,
  });

  routes.on('GET /api/themes', (call) => {
    const newest = call.query.get('sort') === 'new';
    // Without `sort=new`, the most installed come first. Equal counts are ordered by time and then
    // by id, which keeps the order definite even for themes made in the same millisecond.
    const themes = newest
      ? db.all<ThemeRow>`SELECT * FROM themes WHERE listed ORDER BY created_at DESC, id DESC LIMIT 100`
      : db.all<ThemeRow>`
          SELECT * FROM themes WHERE listed
          ORDER BY (SELECT count(*) FROM theme_installs WHERE theme_id = themes.id) DESC, created_at DESC, id DESC LIMIT 100`;
    return themes.map((theme) => recordFor(call, theme));
  });

  // Unlisted themes are included here, unlike in the catalogue.
  routes.on('GET /api/themes/mine', (call) =>
    db.all<ThemeRow>`SELECT * FROM themes WHERE user_id = ${call.me.id} ORDER BY id DESC`.map((theme) => recordFor(call, theme)),
  );

  routes.on('GET /api/themes/:slug', (call) => recordFor(call, bySlug(call.slug)));

  // The first function stores the theme and returns just its id; the second builds the answer by
  // reading the row again through that id.
  routes.keyed(
    'POST /api/themes',
    (call) => db.add('themes', { ...contents(call), slug: secret(9), user_id: call.me.id, created_at: Date.now() }).id,
    (id, call) => recordFor(call, ownTheme(call, id)),
  );

  routes.on('PATCH /api/themes/:id', (call) => recordFor(call, db.change('themes', ownTheme(call, call.id), contents(call))));

  routes.on('DELETE /api/themes/:id', (call) => void db.delete('themes', ownTheme(call, call.id).id));

  routes.on('POST /api/themes/:slug/install', ({ me, slug }) => {
    // Theme and person together are the primary key, so installing twice can't raise the count by
    // two. An unknown slug ends in a 404 before anything is stored.
    db.put('theme_installs', { theme_id: bySlug(slug).id, user_id: me.id });
  });

  /** The link to a theme leads into the client. */
  routes.open('GET /theme/:slug', ({ slug, response }) => {
    // The slug isn't looked up here, so a link to a deleted theme redirects as well. Encoding
    // keeps special characters in it from breaking up the fragment.
    response.writeHead(302, { Location: `/web/#theme=${encodeURIComponent(slug)}` }).end();
  });
}

export default { needs: ['people', 'messages'], steps, start, seed: seedThemes } satisfies Area;
