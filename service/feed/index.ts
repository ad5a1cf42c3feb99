import type { Area } from '../base/service';
import { pages } from './pages';
import { posts } from './posts';
import { seedPosts } from './seed';
import { suggestions } from './suggestions';
import { steps } from './tables';

/** What people and channels publish for everybody, and who reads it. */
export default {
  needs: ['messages', 'comments', 'paid', 'subscriptions'],
  steps,
  start(service) {
    pages(service);
    posts(service);
    suggestions(service);
  },
  seed: seedPosts,
} satisfies Area;
