import type { Chat } from '../types';

/** What a chat that people run is called, in the forms that sentences need. */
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

/** "Удалить " and `whom`, "удалён " and `from`. */
export const kindName = ({ server, type }: { server?: boolean; type?: Chat['type'] }): (typeof FORMS)['group'] =>
  FORMS[server ? 'server' : type === 'channel' ? type : 'group'];

/** After "сообщения", of a chat that has parts: whoever asks from within one of them may mean only that. */
export const ofAllParts = ({ server, forum }: Chat): string => (server ? ' всех каналов' : forum ? ' всех тем' : '');
