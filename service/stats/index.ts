import { filesOf } from '#common/messages/content';
import { previewText } from '#common/messages/preview';
import type { ChatStats } from '#common/records/stats';
import { beginOf, DAY, dayIn, dayOf } from '../base/days';
import { refuse } from '../base/refusal';
import type { Area, Service } from '../base/service';
import { sql } from '../base/sql';
import { countMembers } from '../chatlist/records';
import { ownChat } from '../chats/access';
import { need } from '../chats/rights';
import type { ChatRow } from '../chats/tables';
import { messageFor } from '../messages/records';
import type { MessageRow } from '../messages/tables';
import { faceOf } from '../people/records';
import type { UserRow } from '../people/tables';

/** Statistics of groups and channels. */

type Source = keyof ChatStats['revenue_by_source'];

interface DayRow {
  chat_id: number;
  /** Days in Moscow since 1970. */
  day: number;
  joins: number;
  leaves: number;
  /** Kopecks, without the service's share. */
  subscriptions: number;
  paid_posts: number;
  tips: number;
}

interface VisitRow {
  chat_id: number;
  day: number;
  hour: number;
  user_id: number;
  /** How many messages they have read that day. */
  views: number;
}

declare module '../base/database' {
  interface Tables {
    chat_days: DayRow;
    chat_visits: VisitRow;
  }
}

declare module '../base/service' {
  interface Happenings {
    /** The owner has earned kopecks with a chat. */
    earned: { chat_id: number; source: Source; amount: number };
  }
}

const HOUR = 3_600_000;
const SOURCES: Source[] = ['subscriptions', 'paid_posts', 'tips'];
/** The best posts and the average reach are found among so many. */
const MOST_POSTS = 300;

const sum = (list: number[]): number => list.reduce((all, one) => all + one, 0);

function start(service: Service): void {
  const { db, events, routes } = service;

  const count = (chat_id: number, what: Exclude<keyof DayRow, 'chat_id' | 'day'>, by = 1) => {
    const day = dayOf();
    const known = db.get('chat_days', chat_id, day);
    const row = known ?? db.add('chat_days', { chat_id, day, joins: 0, leaves: 0, subscriptions: 0, paid_posts: 0, tips: 0 });
    db.change('chat_days', row, { [what]: row[what] + by });
  };
  events.on('joined', ({ chat }) => count(chat.id, 'joins'));
  events.on('left', ({ chat }) => {
    if (!chat.pair) count(chat.id, 'leaves');
  });
  events.on('earned', ({ chat_id, source, amount }) => count(chat_id, source, amount));
  events.on('read', ({ chat, member: { user_id }, views }) => {
    if (chat.pair || !views) return;
    const now = Date.now();
    const day = dayOf(now);
    const key = { chat_id: chat.id, day, hour: Math.floor((now - beginOf(day)) / HOUR), user_id };
    const before = db.get('chat_visits', key.chat_id, key.day, key.hour, user_id)?.views ?? 0;
    db.put('chat_visits', { ...key, views: before + views });
  });

  /** The posts since a time, the most viewed first. */
  const postsSince = (chat: ChatRow, since: number, reader: number): NonNullable<ChatStats['top']> => {
    const posts = db.all<MessageRow>`
      SELECT * FROM messages WHERE chat_id = ${chat.id} AND created_at >= ${since} AND type <> 'system' ORDER BY id DESC LIMIT ${MOST_POSTS}`;
    const told = posts.map((post) => {
      const message = messageFor(service, post, reader);
      const { type, views = 0, reactions = [], comments = 0 } = message;
      const url = type === 'image' || type === 'gif' ? (filesOf(message).url ?? null) : null;
      return {
        id: post.id,
        preview: previewText(message, reader).slice(0, 100),
        thumb: url,
        created_at: post.created_at,
        views,
        comments,
        reactions: sum(reactions.map(({ users }) => users.length)),
      };
    });
    return told.sort((a, b) => b.views - a.views || b.reactions - a.reactions);
  };

  routes.on('GET /api/chats/:id/stats', ({ me, id, query }): ChatStats => {
    const { chat, member } = ownChat(service, id, me);
    if (chat.pair) refuse(400, 'Статистика есть у групп и каналов');
    need(service, chat, member, 'change_info', 'Статистику видят администраторы');
    const length = [7, 30, 90].find((days) => String(days) === query.get('days')) ?? 30;
    const today = dayOf();
    const first = today - length + 1;
    const days = Array.from({ length }, (_, at) => first + at);
    const since = beginOf(first);

    const known = new Map(db.all<DayRow>`SELECT * FROM chat_days WHERE chat_id = ${id} AND day >= ${first}`.map((row) => [row.day, row]));
    const series = (what: keyof DayRow): number[] => days.map((day) => known.get(day)?.[what] ?? 0);
    const [joins, leaves] = [series('joins'), series('leaves')];
    const members: number[] = [];
    let there = countMembers(service, chat);
    // The chat's first day is that of its first member or message.
    const began = db.number`
      SELECT min(at) FROM (
        SELECT min(coalesce(joined_at, 0)) AS at FROM members WHERE chat_id = ${id}
        UNION ALL SELECT * FROM (SELECT created_at FROM messages WHERE chat_id = ${id} ORDER BY id LIMIT 1))`;
    for (let at = length - 1; at >= 0; at--) {
      members[at] = days[at] < dayOf(began) ? 0 : there;
      there -= joins[at] - leaves[at];
    }

    const byDay = (rows: { day: number; count: number }[]) => {
      const counts = new Map(rows.map(({ day, count }) => [day, count]));
      return days.map((day) => counts.get(day) ?? 0);
    };
    const messages = byDay(db.all`
      SELECT ${dayIn(sql`created_at`)} AS day, count(*) AS count FROM messages
      WHERE chat_id = ${id} AND created_at >= ${since} AND type <> 'system' GROUP BY 1`);
    const views = byDay(db.all`SELECT day, sum(views) AS count FROM chat_visits WHERE chat_id = ${id} AND day >= ${first} GROUP BY day`);
    const reach = byDay(db.all`
      SELECT day, count(DISTINCT user_id) AS count FROM chat_visits WHERE chat_id = ${id} AND day >= ${first} GROUP BY day`);
    const byHour = new Map(
      db.all<{ hour: number; count: number }>`
        SELECT hour, sum(views) AS count FROM chat_visits WHERE chat_id = ${id} AND day >= ${first} GROUP BY hour`.map(
        ({ hour, count }) => [hour, count],
      ),
    );
    const weekdays = Array<number>(7).fill(0);
    // Monday is 0. Day 0, 1 January 1970, was a Thursday.
    days.forEach((day, at) => {
      weekdays[(day + 3) % 7] += views[at];
    });

    const sources = Object.fromEntries(SOURCES.map((source) => [source, sum(series(source)) / 100])) as ChatStats['revenue_by_source'];
    const revenue = days.map((_, at) => sum(SOURCES.map((source) => series(source)[at])) / 100);
    const posts = chat.type === 'channel' ? postsSince(chat, since, me.id) : [];
    const avg_views = posts.length ? Math.round(sum(posts.map((post) => post.views)) / posts.length) : 0;
    const now = members[length - 1];
    const writers = db.all<{ sender_id: number; count: number }>`
      SELECT sender_id, count(*) AS count FROM messages
      WHERE chat_id = ${id} AND created_at >= ${since} AND type <> 'system' AND sender_id IS NOT NULL
      GROUP BY sender_id ORDER BY count(*) DESC LIMIT 10`;
    return {
      type: chat.type === 'channel' ? 'channel' : 'group',
      days: days.map((day) => new Date(day * DAY).toISOString().slice(0, 10)),
      members,
      joins,
      leaves,
      views,
      reach,
      messages,
      revenue,
      weekdays,
      hours: Array.from({ length: 24 }, (_, hour) => byHour.get(hour) ?? 0),
      summary: {
        members: now,
        net: sum(joins) - sum(leaves),
        joined: sum(joins),
        left: sum(leaves),
        avg_views,
        prev_joined: db.number`SELECT sum(joins) FROM chat_days WHERE chat_id = ${id} AND day >= ${first - length} AND day < ${first}`,
        err: now ? Math.round((avg_views / now) * 100) : 0,
        reach: db.number`SELECT count(DISTINCT user_id) FROM chat_visits WHERE chat_id = ${id} AND day >= ${first}`,
        views: sum(views),
        messages: sum(messages),
        revenue: sum(revenue),
      },
      revenue_by_source: sources,
      top: chat.type === 'channel' ? posts.slice(0, 10) : undefined,
      top_members:
        chat.type === 'channel'
          ? undefined
          : writers.flatMap(({ sender_id, count }) => {
              const user = db.get('users', sender_id) as UserRow | undefined;
              return user ? { user: faceOf(service, user, me.id), messages: count } : [];
            }),
    };
  });
}

export default {
  needs: ['messages'],
  steps: [
    `CREATE TABLE chat_days (
       chat_id INTEGER NOT NULL REFERENCES chats ON DELETE CASCADE,
       day INTEGER NOT NULL,
       joins INTEGER NOT NULL,
       leaves INTEGER NOT NULL,
       subscriptions INTEGER NOT NULL,
       paid_posts INTEGER NOT NULL,
       tips INTEGER NOT NULL,
       PRIMARY KEY (chat_id, day)
     ) WITHOUT ROWID;
     CREATE TABLE chat_visits (
       chat_id INTEGER NOT NULL REFERENCES chats ON DELETE CASCADE,
       day INTEGER NOT NULL,
       hour INTEGER NOT NULL,
       user_id INTEGER NOT NULL,
       views INTEGER NOT NULL,
       PRIMARY KEY (chat_id, day, hour, user_id)
     ) WITHOUT ROWID;`,
  ],
  start,
} satisfies Area;
