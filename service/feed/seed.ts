/*
 * Turns a script of dialogue lines into posts with their media, likes, views and comments. Each
 * line goes through `publish` first, since marks and comments need the id of the new post. The
 * messages must exist beforehand: reposts look them up by the beginning of their text, and the
 * last query merges those of channels with the posts into `feed`.
 */
import type { MediaOf, PostMedia } from '#common/types';
import type { Seed } from '../base/seed';
import { readDialogue, type ScriptLine } from '../messages/dialogue';
import { notes as talkNotes } from '../messages/seed';
import { picturesOf } from './channelposts';
import { publish } from './posts';
import SCRIPT from './seed/posts.txt?raw';

/** The size of the feed's own pictures. */
const SIZE = { w: 960, h: 720 };

/**
 * Each note of a line passes through here, so a name without a maker in `talkNotes` gives an empty
 * list.
 */
function mediaOf(seed: Seed, { name, value }: ScriptLine['notes'][number]): PostMedia[] {
  if (name === 'picture') return [{ type: 'image', url: seed.upload(`feed/seed/${value}.jpg`, 'image/jpeg'), ...SIZE }];
  const note = talkNotes[name];
  if (!note) return [];
  const [type, sent] = note(seed, value);
  if (type === 'audio') {
    const { url = '', title, performer, duration } = sent as MediaOf['audio'];
    return [{ type, url, title, artist: performer, duration }];
  }
  if (type !== 'file') return picturesOf({ type, media: sent as MediaOf['album'] });
  const url = (sent as MediaOf['file']).url!;
  // The key in `uploads` is the URL without its first nine characters.
  const file = seed.service.db.get('uploads', url.slice(9))!;
  return [{ type, url, name: file.name, size: file.size, mime: file.mime }];
}

/** Adds the posts of the first data. */
export function seedPosts(seed: Seed): void {
  const { service, now } = seed;
  const { db } = service;
  for (const { who, text, at, notes } of readDialogue(SCRIPT, now)) {
    const values = (name: string) => notes.filter((note) => note.name === name).map(({ value }) => value);
    const source = values('from')[0];
    const post = publish(service, {
      user_id: seed.user(who!).id,
      text,
      media: notes.flatMap((note) => mediaOf(seed, note)),
      source_id: !source ? null : db.number`SELECT id FROM messages WHERE text LIKE ${`${source}%`}`,
      created_at: at,
    });
    const mark = (table: 'post_likes' | 'post_views', names: string) => {
      for (const name of names.split(' ')) db.put(table, { post_id: post.id, user_id: seed.user(name).id });
    };
    for (const names of values('likes')) mark('post_likes', names);
    // Whoever liked a post has also seen it.
    for (const names of [...values('likes'), ...values('seen')]) mark('post_views', names);
    values('said').forEach((line, n) => {
      // Splits at the first colon and space only: `anna: Hi: there` gives `anna` and `Hi: there`.
      const [name, words] = line.split(/: (.*)/);
      // The first comment comes ten minutes after the post, the second twenty.
      db.add('post_comments', { post_id: post.id, user_id: seed.user(name).id, text: words, created_at: at + (n + 1) * 600_000 });
    });
  }
  // Rows go in by time, so that `id` follows the order of creation across both kinds.
  db.run`
    INSERT INTO feed (post_id, message_id)
    SELECT post_id, message_id FROM (
      SELECT id AS post_id, NULL AS message_id, created_at FROM posts UNION ALL
      SELECT NULL, messages.id, messages.created_at FROM messages
      JOIN chats ON chats.id = messages.chat_id AND chats.type = 'channel' WHERE messages.type <> 'system')
    ORDER BY created_at`;
}
