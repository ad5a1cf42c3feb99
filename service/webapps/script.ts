import built from '../../www/web-app.ts?program';

/** What the pages of mini-apps include: a plain script, which has nothing to export. */
export const PAGE_SCRIPT = built.replace(/export \{\s*\};\s*$/, '');
