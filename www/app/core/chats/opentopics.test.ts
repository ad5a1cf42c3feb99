/*
 * Checks which topic and folder a post gets from the screen, and that its own fields win.
 */
import '../standin';
import { expect, test } from 'vitest';
import { service } from '../standin';
import { openTopics, postToChat, savedFolders } from './opentopics';

// Chat 5 sends its null folder, because an entry exists. Chat 6 has topic 0, which is left out.
test.each([
  [5, { text: 'а' }, { text: 'а', topic_id: 3, saved_folder: null }],
  [5, { topic_id: 0, saved_folder: 8 }, { topic_id: 0, saved_folder: 8 }],
  [6, { text: 'а' }, { text: 'а' }],
])('a post to chat %i of %o lands where one looks, unless it says otherwise', async (chat, fields, sent) => {
  openTopics.set(5, 3).set(6, 0);
  savedFolders.set(5, null);
  void postToChat(chat, { type: 'text', ...fields });
  expect((await service.next(`POST /api/chats/${chat}/messages`)).body).toEqual({ type: 'text', ...sent });
});
