import built from '../../www/web-app.ts?program';

/** The script that mini-apps include. Its `export {}` is removed, since pages load it as a plain script. */
export const PAGE_SCRIPT = built.replace(/export \{\s*\};\s*$/, '');
