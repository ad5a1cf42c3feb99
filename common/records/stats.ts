import type { User } from '../types';

/** What happened in a chat, day by day. Money is in rubles, hours and days are those of Moscow. */
export interface ChatStats {
  type: 'channel' | 'group';
  /** "YYYY-MM-DD", the oldest first. The series have a value for each. */
  days: string[];
  members: number[];
  joins: number[];
  leaves: number[];
  views: number[];
  /** Different people who read. */
  reach: number[];
  messages: number[];
  revenue: number[];
  /** When people read, by the hour. */
  hours: number[];
  /** Monday first. */
  weekdays: number[];
  summary: {
    members: number;
    net: number;
    joined: number;
    left: number;
    prev_joined: number;
    avg_views: number;
    /** How many percent of the members read a post. */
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
