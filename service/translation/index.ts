import { isKind } from '../../www/app/core/messages/kinds';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Area, Service } from '../base/service';
import type { Step } from '../base/steps';
import { listeners, seeing } from '../chats/members';
import { seenMessage } from '../messages/access';
import type { MessageRow } from '../messages/tables';
import { SAID, TEXTS } from './known';

/** What a recording says, once somebody has asked. */
interface TranscriptRow {
  message_id: number;
  text: string;
}

declare module '../base/database' {
  interface Tables {
    transcripts: TranscriptRow;
  }
}

const steps: Step[] = [
  `CREATE TABLE transcripts (
     message_id INTEGER PRIMARY KEY REFERENCES messages ON DELETE CASCADE,
     text TEXT NOT NULL
   )`,
];

const isRecording = (message: MessageRow): boolean => isKind(message, 'voice', 'videonote');

/** What one of the recordings says that the first start brings along. */
function wordsOf({ db }: Service, { media }: MessageRow): string | undefined {
  const url = media && 'url' in media ? media.url : undefined;
  const upload = db.get('uploads', url?.replace('/uploads/', ''));
  return upload?.user_id === 0 ? SAID.get(upload.name) : undefined;
}

function start(service: Service): void {
  const { db, events, realtime, routes } = service;

  routes.on('POST /api/translate', ({ body }) => {
    const text = check.text(body.text, 'Текст', 10_000, 1);
    const to = check.oneOf(body.to, ['ru', 'en'], 'Язык');
    const found = TEXTS.find((pair) => Object.values(pair).includes(text));
    if (!found) refuse(400, 'Этот сервис умеет переводить только сообщения, с которыми он начинал');
    return { text: found[to], from: found.ru === text ? 'ru' : 'en' };
  });

  routes.on('POST /api/messages/:id/transcribe', ({ me, id }) => {
    const { message, chat } = seenMessage(service, id, me);
    if (!isRecording(message)) refuse(400, 'Расшифровать можно голосовое или видеосообщение');
    const known = db.get('transcripts', id);
    if (known) return { text: known.text };
    const text = wordsOf(service, message) ?? refuse(400, 'Этот сервис разбирает только записи, с которыми он начинал');
    db.add('transcripts', { message_id: id, text });
    const others = seeing(service, chat.id, message.topic_id, listeners(service, chat.id)).filter((reader) => reader !== me.id);
    realtime.send(others, 'transcript', { chat_id: chat.id, id, text });
    return { text };
  });

  events.on('message record', ({ record, message }) => {
    if (isRecording(message)) record.transcript = db.get('transcripts', message.id)?.text;
  });
}

export default {
  needs: ['messages'],
  steps,
  start,
  seed({ service }) {
    const { db } = service;
    const recordings = db.all<MessageRow>`SELECT * FROM messages WHERE type = 'videonote'`;
    for (const message of recordings) db.add('transcripts', { message_id: message.id, text: wordsOf(service, message) ?? '' });
  },
} satisfies Area;
