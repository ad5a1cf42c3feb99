/*
 * Defines the music area for the service: the areas it needs, the steps for its tables, its seed
 * data, and a `start` that sets up its four parts.
 */
import type { Area } from '../base/service';
import { catalogue } from './catalogue';
import { library } from './library';
import { playlists } from './playlists';
import { profile } from './profile';
import { seedMusic } from './seed';
import { steps } from './tables';

/** People's music, playlists, and the catalogue that grows from them. */
export default {
  needs: ['messages', 'nowplaying'],
  steps,
  start(service) {
    library(service);
    playlists(service);
    catalogue(service);
    profile(service);
  },
  seed: seedMusic,
} satisfies Area;
