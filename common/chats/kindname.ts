import type { Chat } from '../types';

/** The word for each kind of chat, in the forms that sentences need. */
const FORMS = {
  channel: {
    what: 'канал',
    whom: 'канал',
    of: 'канала',
    by: 'каналом',
    from: 'из канала',
    into: 'в канал',
    at: 'в канале',
    here: 'в этом канале',
  },
  group: {
    what: 'группа',
    whom: 'группу',
    of: 'группы',
    by: 'группой',
    from: 'из группы',
    into: 'в группу',
    at: 'в группе',
    here: 'в этой группе',
  },
  server: {
    what: 'сервер',
    whom: 'сервер',
    of: 'сервера',
    by: 'сервером',
    from: 'с сервера',
    into: 'на сервер',
    at: 'на сервере',
    here: 'на этом сервере',
  },
};

/** Used as in `Удалить ${whom}` and `удалён ${from}`. */
export const kindName = ({ server, type }: { server?: boolean; type?: Chat['type'] }): (typeof FORMS)['group'] =>
  FORMS[server ? 'server' : type === 'channel' ? type : 'group'];

/** Follows "сообщения" in questions about a whole chat: from within a topic, people might think only of that one. */
export const ofAllParts = ({ server, forum }: Chat): string => (server ? ' всех каналов' : forum ? ' всех тем' : '');
