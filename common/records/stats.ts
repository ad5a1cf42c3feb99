import type { User } from '../types';

/** Statistics of a chat by day. Money is in rubles, hours and days are those of Moscow. */
export interface ChatStats {
  type: 'channel' | 'group';
  /** "YYYY-MM-DD", the oldest first. The other lists have a value for each day. */
  days: string[];
  members: number[];
  joins: number[];
  leaves: number[];
  views: number[];
  /** How many different people have read. */
  reach: number[];
  messages: number[];
  revenue: number[];
  /** Views by hour of the day. */
  hours: number[];
  /** Views by day of the week, Monday first. */
  weekdays: number[];
  summary: {
    members: number;
    net: number;
    joined: number;
    left: number;
    prev_joined: number;
    avg_views: number;
    /** How many percent of the members read a post on average. */
    err: number;
    reach: number;
    views: number;
    messages: number;
    revenue: number;
  };
  revenue_by_source: Record<'subscriptions' | 'paid_posts' | 'tips', number>;
  top?: { id: number; preview: string; thumb: string | null; created_at: number; views: number; reactions: number; comments: number }[];
  top_members?: { user: User; messages: number }[];
}
