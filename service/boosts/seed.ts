/*
 * Fills `boosts` with the first votes, so that some chats and bots start with levels. Usernames
 * are resolved to rows, so those chats and users must already exist.
 */
import type { Seed } from '../base/seed';
import type { ChatRow } from '../chats/tables';

/** Votes from outside the service, by the username of the chat or bot, and those of the first people. */
const CROWD: Record<string, number> = { evening_city: 34, quiet_harbour: 7, wednesday_games: 3, cricket_bot: 17, kruzhka_bot: 19 };
const GIVEN = [
  ['anya', 'evening_city'],
  ['ilya', 'cricket_bot'],
  ['marina', 'quiet_harbour'],
];

export function seedVotes(seed: Seed): void {
  const { db } = seed.service;
  const aim = (name: string) => {
    const chat = db.one<ChatRow>`SELECT * FROM chats WHERE username = ${name}`;
    return chat ? { chat_id: chat.id } : { bot_id: seed.user(name).id };
  };
  // Without a `user_id` these votes take nobody's slot and appear in nobody's list.
  for (const [name, count] of Object.entries(CROWD)) db.add('boosts', { ...aim(name), count });
  for (const [who, name] of GIVEN) db.add('boosts', { ...aim(name), user_id: seed.user(who).id, count: 1 });
  const city = db.one<ChatRow>`SELECT * FROM chats WHERE username = 'evening_city'`;
  // 34 + 1 votes make level 4, where a frame shows.
  if (city) db.change('chats', city, { frame: 'frame_fire' });
}
