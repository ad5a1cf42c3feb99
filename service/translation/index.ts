/*
 * Translates texts and writes down recordings. Both routes try the words known in advance before
 * they turn to a server, so those work even when no server is set up. Transcripts are stored for
 * each message and shared with its readers, while translations are returned without being stored
 * here. Message records also say whether a transcript exists or the words are known.
 */
import { join } from 'node:path';
import { LENGTHS } from '#common/limits';
import { filesOf, isKind } from '#common/messages/content';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Area, Service } from '../base/service';
import type { Step } from '../base/steps';
import { Turns } from '../base/turns';
import { tellReaders } from '../chats/members';
import { seenMessage } from '../messages/access';
import type { MessageRow } from '../messages/tables';
import { type UploadRow, uploadFolder } from '../uploads/files';
import { SAID, TEXTS } from './known';
import { isSet, translated, writtenDown } from './servers';

/** The transcript of a recording, made when somebody asked for it. */
interface TranscriptRow {
  /**
   * As the primary key, it allows one transcript for each message, and the transcript is deleted
   * with its message.
   */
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

/** Requests of one person that run at a time, since each keeps a server busy. */
const turns = new Turns(2, 10);

/** Recordings that can be played again. A transcript of a view-once one would outlast it. */
const isRecording = (message: MessageRow): boolean => isKind(message, 'voice', 'videonote') && !filesOf(message).once;

/**
 * The key of an upload is its address without the folder: `/uploads/abc` gives `abc`.
 */
const fileOf = ({ db }: Service, message: MessageRow): UploadRow | undefined =>
  db.get('uploads', filesOf(message).url?.replace('/uploads/', ''));

/** The transcript of a recording from the first data. */
function knownWords(service: Service, message: MessageRow): string | undefined {
  const file = fileOf(service, message);
  // Only files of user 0 count. Otherwise anybody's recording with the same file name would get
  // these words.
  return file?.user_id === 0 ? SAID.get(file.name) : undefined;
}

/**
 * Each pair is stored under both its texts, so one lookup works from either language. Only an
 * exact match is found.
 */
const PAIRS = new Map(TEXTS.flatMap((pair) => [pair.ru, pair.en].map((text) => [text, pair])));

function start(service: Service): void {
  const { db, events, routes } = service;

  events.on('me record', ({ record }) => {
    record.translates = isSet('TRANSLATE_URL');
    record.transcribes = isSet('TRANSCRIBE_URL');
  });

  routes.async('POST /api/translate', async ({ me, body }) => {
    const text = check.text(body.text, 'Текст', LENGTHS.message, 1);
    const to = check.oneOf(body.to, ['ru', 'en'], 'Язык');
    const known = PAIRS.get(text);
    // Asking for the language that the text is already in returns the text itself.
    if (known) return { text: known[to], from: known.ru === text ? 'ru' : 'en' };
    if (!isSet('TRANSLATE_URL')) refuse(400, 'Перевод сообщений здесь не подключён');
    return turns.run(me.id, () => translated(service, text, to));
  });

  /** Transcripts in the making, shared by all who ask for them. */
  const running = new Map<number, Promise<string>>();
  const listen = async (message: MessageRow): Promise<string> => {
    const file = fileOf(service, message);
    const known = knownWords(service, message);
    // Known words imply a file, so the refusal is only for a missing one.
    if (known || !file) return known ?? refuse(404, 'Запись не найдена');
    if (!isSet('TRANSCRIBE_URL')) refuse(400, 'Расшифровка записей здесь не подключена');
    return writtenDown(service, join(uploadFolder(service), file.id), file.name, file.mime);
  };

  routes.async(
    'POST /api/messages/:id/transcribe',
    async ({ me, id }) => {
      const { message } = seenMessage(service, id, me);
      if (!isRecording(message)) refuse(400, 'Расшифровать можно голосовое или видеосообщение');
      const known = db.get('transcripts', message.id);
      if (known) return known.text;
      // Whoever asks during the work gets the same promise and uses no turn of their own.
      // `finally` removes it after a failure too, so a later request can try again.
      const listening = running.get(message.id) ?? turns.run(me.id, () => listen(message)).finally(() => running.delete(message.id));
      running.set(message.id, listening);
      return listening;
    },
    ({ me, id }, text) => {
      // The message may have been deleted or hidden meanwhile.
      const { message } = seenMessage(service, id, me);
      // Of several people who waited together, the first to get here stores the text and tells the
      // readers. A second insert would break the primary key.
      if (db.get('transcripts', message.id)) return { text };
      db.add('transcripts', { message_id: message.id, text });
      tellReaders(service, message, 'transcript', { chat_id: message.chat_id, id: message.id, text });
      return { text };
    },
  );

  events.on('message record', ({ record, message }) => {
    if (isRecording(message)) {
      record.transcript = db.get('transcripts', message.id)?.text;
      // False becomes undefined. The flag is for words that are known but not yet stored as a
      // transcript.
      record.known_words = (!record.transcript && !!knownWords(service, message)) || undefined;
    } else record.known_words = PAIRS.has(message.text ?? '') || undefined;
  });
}

export default {
  needs: ['messages'],
  steps,
  start,
  seed({ service }) {
    const { db } = service;
    const recordings = db.all<MessageRow>`SELECT * FROM messages WHERE type = 'videonote'`;
    // Without known words an empty text is stored, since the column cannot be null. The row still
    // counts as a transcript, so the route returns it and asks no server.
    for (const message of recordings) db.add('transcripts', { message_id: message.id, text: knownWords(service, message) ?? '' });
  },
} satisfies Area;
