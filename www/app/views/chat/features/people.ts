import { openPerson } from '#components/links';
import { isMe } from '#core/state';
import type { Message } from '#core/types';
import { isReady, muteMember, openPrivate, openUser, startCall } from '#screens';
import { call } from '../bubbles/call';
import { contact } from '../bubbles/contact';
import type { Feature } from '../feature';
import { showReaders } from '../menu/readers';

export const feature: Feature = {
  bubbles: { call, contact },
  messageActs: {
    sender: (_, { sender }) => sender && openUser(sender.id),
    call: ({ peer }, { media }: Message<'call'>) => peer && startCall(peer, !!media?.video),
    person: (_, { media }: Message<'contact'>) => media?.user_id && openPerson(media.user_id),
    write: (_, { media }: Message<'contact'>) => media?.user_id && openPrivate(media.user_id),
  },
  messageMenu: [
    {
      key: 'readers',
      icon: 'checks',
      label: 'Кто прочитал',
      when: ({ chat }, { id, sender }) => isMe(sender) && chat.type === 'group' && id,
      run: (_, message) => showReaders(message),
    },
    {
      key: 'restrict',
      icon: 'block',
      label: 'Ограничить участника',
      when: ({ chat, isAdmin }, { sender }) => isReady(muteMember) && isAdmin && chat.type === 'group' && sender && !isMe(sender),
      run: ({ chat }, { sender }) => muteMember(chat, sender!),
    },
  ],
};
