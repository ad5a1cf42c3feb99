/*
 * Joins the parts of the feed into one area, whose start registers the handlers for pages, posts
 * and suggestions on the same service.
 */
import type { Area } from '../base/service';
import { pages } from './pages';
import { posts } from './posts';
import { seedPosts } from './seed';
import { suggestions } from './suggestions';
import { steps } from './tables';

/** Posts of people and channels. */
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
