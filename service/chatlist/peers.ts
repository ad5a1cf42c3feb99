import type { Service } from '../base/service';
import { peerOf } from '../chats/members';
import type { ChatRow } from '../chats/tables';
import { isOpen, takesMessages } from '../people/privacy';
import { userFor } from '../people/records';

/** Sends changes of a person's name, picture and privacy to those who have a private chat with them. */
export function peers(service: Service): void {
  const { db, events, realtime } = service;

  events.on('person changed', (user) => {
    const shared = db.all<ChatRow>`
      SELECT chats.* FROM members JOIN chats ON chats.id = chat_id WHERE user_id = ${user.id} AND pair IS NOT NULL AND saved IS NOT TRUE`;
    for (const chat of shared) {
      const peer = peerOf(chat, user.id);
      if (!peer || !realtime.online(peer)) continue;
      const write_restricted = !takesMessages(service, user, peer, chat.id);
      const record = userFor(service, user, peer);
      realtime.send([peer], 'chat', { id: chat.id, title: record.name, peer: record, write_restricted });
    }
  });

  // Somebody who takes messages from few people lets those answer to whom they write.
  events.on('posted', ({ chat, message }) => {
    const sender = chat.pair ? db.get('users', message.sender_id) : undefined;
    const peer = sender && peerOf(chat, sender.id);
    if (!peer || isOpen(sender, 'messages') || !realtime.online(peer)) return;
    realtime.send([peer], 'chat', { id: chat.id, write_restricted: !takesMessages(service, sender, peer, chat.id) });
  });
}
