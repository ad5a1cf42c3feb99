/*
 * Turns an uploaded export, plain or zipped, into a draft file of messages and a summary with
 * source, title, counts and authors. It finds the history, tells by its first characters whether
 * to read it as Telegram JSON or as WhatsApp text, and passes the messages to one Draft, which
 * also gathers the counts and authors for the summary. The draft file outlives the call only if
 * everything succeeds.
 */
import { createReadStream, mkdirSync } from 'node:fs';
import { open, rm } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { ExportAuthor, ExportChoice } from '#common/records/importer';
import { refuse } from '../base/refusal';
import { secret } from '../base/secret';
import type { Service } from '../base/service';
import type { UserRow } from '../people/tables';
import { type UploadRow, uploadFolder } from '../uploads/files';
import { Archive } from './archive';
import type { Clock } from './clock';
import { type Author, Draft } from './draft';
import type { Analysis } from './tables';
import { readTelegram, type TelegramChat } from './telegram';
import { readWhatsApp } from './whatsapp';

/** The folder for messages that wait for their import. */
export const draftFolder = ({ folder }: Pick<Service, 'folder'>): string => join(folder, 'imports');
/**
 * leftovers strips `.jsonl` from the file name to get the token back, and deletes drafts whose
 * token has no import. Both places must agree on the name.
 */
export const draftPath = (service: Pick<Service, 'folder'>, token: string): string => join(draftFolder(service), `${token}.jsonl`);

export interface Reading {
  token: string;
  root: string;
  found: Analysis;
  authors: ExportAuthor[];
}

interface Export {
  /** Opens the history. It can be read several times. */
  text: () => AsyncIterable<Buffer>;
  name: string;
  archive?: Archive;
  /** The folder of the history within the archive. */
  root: string;
}

/**
 * `result.json` has depth 1, `Export/result.json` has 2.
 */
const depth = (path: string): number => path.split('/').length;

/** The path of the history: the file nearest to the top. Packing programs add folders, and macOS adds files of its own. */
function historyIn(archive: Archive): string {
  // Sorting is stable, so files at the same depth keep their order in the archive.
  const paths = [...archive.entries.keys()].filter((path) => !/(?:^|\/)(?:__MACOSX\/|\._)/.test(path)).sort((a, b) => depth(a) - depth(b));
  const found =
    paths.find((path) => basename(path) === 'result.json') ?? paths.find((path) => /chat[^/]*\.txt$|whatsapp[^/]*\.txt$/i.test(path));
  if (found) return found;
  // Checked before the looser search below, so that an HTML export with some other text file in it
  // still gets the helpful message.
  if (paths.some((path) => /messages\d*\.html$/.test(path)))
    refuse(400, 'Этот экспорт сделан в HTML. Выберите в Telegram формат JSON и экспортируйте чат ещё раз');
  return (
    paths.find((path) => /\.(?:json|txt)$/i.test(path)) ??
    refuse(400, 'В архиве нет переписки. Нужен экспорт чата из Telegram или WhatsApp')
  );
}

async function openExport(service: Service, upload: UploadRow, name: string): Promise<Export> {
  const path = join(uploadFolder(service), upload.id);
  // `end` is inclusive, so this reads at most four bytes. Zip files begin with "PK"; anything else
  // is taken as the history itself.
  const head = createReadStream(path, { end: 3 });
  let begin = '';
  for await (const bytes of head) begin += bytes.toString('latin1');
  if (!begin.startsWith('PK')) return { text: () => createReadStream(path), name, root: '' };
  const archive = await Archive.open(path);
  const history = historyIn(archive);
  const entry = archive.entries.get(history) as NonNullable<ReturnType<Archive['entries']['get']>>;
  const inner = basename(history);
  // A file called `_chat.txt` says nothing about the chat, so the name of the upload is used
  // instead. For `Export/_chat.txt` the root is `Export/`, with its slash; for a history at the
  // top it is empty.
  return {
    archive,
    text: () => archive.read(entry),
    name: /^_?chat\.txt$/i.test(inner) ? name : inner,
    root: history.slice(0, -inner.length),
  };
}

async function isJson({ text }: Export): Promise<boolean> {
  // Only the first piece is examined. A byte order mark or spaces may precede the brace. An empty
  // file yields no piece and is treated as WhatsApp text.
  for await (const bytes of text()) return /^[\uFEFF\s]*\{/.test(bytes.subarray(0, 1000).toString());
  return false;
}

/** Guesses which of the authors is the user: in a private chat, the other one has the chat's name. */
function withMe(authors: Author[], me: UserRow, other: (author: Author) => boolean): Reading['authors'] {
  const ordered = authors.toSorted((a, b) => b.count - a.count);
  const own = ordered.filter(({ name }) => name === me.name);
  const peers = ordered.filter(other);
  // With authors Anna and Boris in a chat named Anna, Boris is the user. Otherwise the user's own
  // name decides, but only if exactly one author has it; in doubt, nobody is marked.
  const mine = ordered.length === 2 && peers.length === 1 ? ordered.filter((author) => author !== peers[0]) : own.length === 1 ? own : [];
  return ordered.map((author) => ({ ...author, me: mine.includes(author) }));
}

/** The chat's name in "WhatsApp Chat with Anna.zip". */
const chatIn = (file: string): string =>
  file
    .replace(/\.(?:txt|zip)$/i, '')
    .replace(/^(?:whatsapp chat|чат whatsapp)\s*(?:with|с контактом|с|-)\s*/i, '')
    .trim();

/** Reads an export and writes its messages into a draft. If it has several chats and none is chosen, returns their list. */
export async function readExport(
  service: Service,
  upload: UploadRow,
  name: string,
  me: UserRow,
  clock: Clock,
  index?: number,
): Promise<Reading | ExportChoice> {
  const source = await openExport(service, upload, name);
  const { archive, root } = source;
  const token = secret();
  const path = draftPath(service, token);
  mkdirSync(draftFolder(service), { recursive: true });
  const handle = await open(path, 'w');
  // Media paths are relative to the folder of the history, so the root goes in front. Without an
  // archive, no file counts as present.
  const draft = new Draft(handle, (file) => !!file && !!archive?.entries.has(root + file));
  let kept = false;
  try {
    const about = (await isJson(source)) ? await telegram(source, draft, me, clock, index) : await whatsApp(source, draft, me, clock);
    // Leaving here also runs `finally`, which removes the draft written so far.
    if ('choose' in about) return about;
    if (!draft.count) refuse(400, 'В этом файле нет сообщений. Нужен экспорт чата из Telegram или WhatsApp');
    await draft.finish();
    // Set only after finish, so that a failure while finishing removes the draft as well.
    kept = true;
    const { count, media, missing, first: first_date, last: last_date } = draft;
    // An archive with a single entry holds just the history.
    const media_in_archive = !!archive && archive.entries.size > 1;
    return {
      token,
      root,
      found: { ...about.found, count, first_date, last_date, media, missing, media_in_archive },
      authors: about.authors,
    };
  } finally {
    await handle.close();
    if (!kept) await rm(path, { force: true });
  }
}

type About = { found: Pick<Analysis, 'source' | 'title'>; authors: Reading['authors'] };

async function telegram({ text }: Export, draft: Draft, me: UserRow, clock: Clock, index?: number): Promise<About | ExportChoice> {
  const chats = new Set<TelegramChat>();
  let [first, account]: [TelegramChat | undefined, string] = [undefined, ''];
  for await (const { chat, message, owner } of readTelegram(text(), clock)) {
    account = owner;
    chats.add(chat);
    // Without an index, the first chat in the file is drafted. With one, `first` stays undefined
    // until that chat comes up. Chats are compared as objects, so readTelegram has to yield the
    // same object for all messages of a chat.
    first ??= index === undefined || chat.index === index ? chat : undefined;
    // Messages of the other chats are only counted.
    if (chat === first && message) await draft.add(message);
  }
  if (index === undefined && chats.size > 1) {
    return {
      choose: [...chats].map(({ index, name, count, type }) => ({
        index,
        name: type === 'saved_messages' ? 'Избранное' : name,
        count,
        type,
      })),
    };
  }
  // If no chat has the chosen index, these defaults apply and readExport then refuses, since the
  // draft is empty.
  const { name = '', type, id } = first ?? {};
  // In a private chat with id 42, the author with key `user42` is the other person. This guess is
  // replaced below if the export names its owner and the owner is among the authors.
  const authors = withMe([...draft.authors.values()], me, ({ key }) => type === 'personal_chat' && key === `user${id}`);
  return {
    found: { source: 'telegram', title: type === 'saved_messages' ? 'Избранное' : name },
    authors:
      account && authors.some(({ key }) => key === account)
        ? authors.map((author) => ({ ...author, me: author.key === account }))
        : authors,
  };
}

async function whatsApp({ text, name }: Export, draft: Draft, me: UserRow, clock: Clock): Promise<About> {
  for await (const message of readWhatsApp(text, clock)) await draft.add(message);
  const title = chatIn(name);
  const authors = withMe([...draft.authors.values()], me, (author) => author.name === title);
  const other = authors.length === 2 && authors.find((author) => !author.me);
  // A title that is empty or just `_chat` is replaced by the other author's name if there are
  // exactly two authors, and by "WhatsApp" otherwise.
  return { found: { source: 'whatsapp', title: /^(?:_?chat)?$/i.test(title) ? (other || { name: 'WhatsApp' }).name : title }, authors };
}
