import type { Gift } from './money';
import type { Face, User } from './people';

/** The media of a message by its type. */
export interface MediaOf {
  album: AlbumMedia;
  audio: AudioMedia;
  call: CallMedia;
  chat_sale: ChatSaleMedia;
  checklist: ChecklistMedia;
  contact: ContactMedia;
  dice: { emoji?: string; value?: number };
  /** The encrypted file, if the message has one. */
  enc: Pick<StoredFile, 'url'> | undefined;
  file: FileMedia;
  game: GameMedia;
  gif: PictureMedia;
  gift: GiftMedia;
  giveaway: GiveawayMedia;
  giveaway_result: GiveawayMedia;
  image: PictureMedia;
  import_req: ImportMedia;
  invoice: InvoiceMedia;
  location: LocationMedia;
  poll: PollMedia;
  sticker: StickerMedia;
  system: { open?: boolean; starts_at?: number; all_day?: boolean };
  /** Set in automatic replies of a business account. */
  text: { business?: string };
  transfer: { amount?: number; donate?: boolean; target?: string };
  video: PictureMedia;
  videonote: RecordingMedia;
  voice: RecordingMedia;
}

export type MessageType = keyof MediaOf;

/** An uploaded file. */
export interface StoredFile {
  url?: string;
  name?: string;
  size?: number;
  mime?: string;
}

/** In pixels and seconds. */
export interface MediaSize {
  w?: number;
  h?: number;
  duration?: number;
}

/** View-once media, deleted after the first view. */
export interface ViewOnce {
  once?: boolean;
  viewed?: boolean;
  viewed_by?: number[];
}

/** What a paid post shows before it is bought. */
export interface LockedMedia {
  locked?: boolean;
  kind?: string;
  count?: number;
  /** Sent back with an order: it stands for everything shown here. */
  mark?: string;
}

export interface PictureMedia extends StoredFile, MediaSize, ViewOnce, LockedMedia {
  spoiler?: boolean;
}

export interface RecordingMedia extends StoredFile, MediaSize, ViewOnce {
  /** Levels from 0 to 1. */
  waveform?: number[];
}

export interface AlbumItem extends MediaSize {
  type?: 'image' | 'video';
  url: string;
  spoiler?: boolean;
}

export interface AlbumMedia extends LockedMedia {
  items?: AlbumItem[];
  spoiler?: boolean;
}

export interface StickerMedia extends StoredFile, MediaSize {
  kind?: string;
  preview?: string;
  /** Drawn by the client from `emoji` or `id`. */
  builtin?: 'emoji' | 'noto' | 'ghost';
  emoji?: string;
  id?: number;
  pack_id?: number;
}

export interface FileMedia extends StoredFile {
  /** "clean" after a scan that found nothing. */
  scan?: string;
  /** The name of the virus found. */
  virus?: string;
  /** Why the file may be dangerous. */
  warn?: string;
}

export interface AudioMedia extends FileMedia {
  duration?: number;
  title?: string;
  performer?: string;
}

export interface CallMedia {
  status?: string;
  video?: boolean;
  duration?: number;
}

export interface LocationMedia {
  lat?: number;
  lng?: number;
  /** In metres. */
  accuracy?: number;
  title?: string;

  live?: boolean;
  /** For how many seconds the position is to be shared. */
  live_period?: number;
  period?: number;
  until?: number;
  updated?: number;
  stopped?: boolean;
}

export interface ContactMedia {
  user_id?: number;
  name?: string;
  username?: string;
  phone?: string;
  avatar?: string;
  color?: number;
}

export interface PollMedia {
  question?: string;
  options?: PollOption[];
  quiz?: boolean;
  anonymous?: boolean;
  /** Several options can be chosen. */
  multiple?: boolean;
  /** The right option of a quiz. Only for those who have answered. */
  correct?: number;
  explanation?: string;
}

export interface PollOption {
  text: string;
  /** The ids of those who chose it. In anonymous polls the ids of others are made up: they only show the count. */
  votes?: number[];
}

/** A poll, as the client sends it. */
export interface NewPoll extends Omit<PollMedia, 'options'> {
  options: string[];
}

export interface ChecklistMedia {
  title?: string;
  items?: ChecklistItem[];
  others_mark?: boolean;
  others_add?: boolean;
}

/** A checklist, as the client sends it. */
export interface NewChecklist extends Omit<ChecklistMedia, 'items'> {
  items: string[];
}

export interface ChecklistItem {
  id?: number;
  text: string;
  done_by?: number | null;
  done_name?: string;
}

/** A game: `game` is "ttt", "rps" or "bot". */
export type GameMedia = Partial<Crosses & Hands & BotGame>;

interface Duel {
  game: string;
  /** The ids of up to two players. The first has begun. */
  players: number[];
  names: string[];
  /** The message with their next game. */
  rematch?: number;
}

export interface Crosses extends Duel {
  /** Whose turn it is: 0 plays crosses, 1 noughts. */
  turn: number;
  /** The nine fields, row by row: ".", "x" or "o". */
  board: string;
  /** The winner's id, or "draw". */
  winner?: number | 'draw';
  line?: number[];
  last?: number;
}

export type Hand = 'r' | 'p' | 's';

export interface Hands extends Duel {
  /** Who has chosen in this round, and what they chose once it is over. */
  picked: number[];
  picks: Record<number, Hand>;
  result?: number | 'draw';
  /** Won rounds of each player. */
  score: number[];
  round: number;
}

export interface BotGame {
  game: string;
  title: string;
  description: string;
  photo: string;
  /** The best results. */
  top: { name: string; score: number }[];
}

export interface GiveawayMedia {
  giveaway_id?: number;
  title?: string;
  kind?: 'coins' | 'premium' | 'gift';
  /** Rubles for each winner. */
  prize?: number;
  winners?: number;
  ends_at?: number;
  /** A prize other than rubles: months of the subscription, or a gift. */
  prize_info?: { months?: number; name?: string; emoji?: string; bg?: string[] };
  /** How many people take part. */
  count?: number;
  status?: string;
  result?: User[];
  /** In the message with the results: the winners, and the number of participants. */
  winners_list?: User[];
  entries?: number;
}

/** `gift` is the key in the catalogue, or "premium". */
export interface GiftMedia extends Partial<Gift> {
  gift?: string;
  /** Only the receiver learns who has given it. */
  anonymous?: boolean;
}

export interface InvoiceMedia {
  invoice_id?: number;
  title?: string;
  description?: string;
  photo?: string;
  amount?: number;
  /** "pending", "paid" or "refunded". */
  status?: string;
  /** Sent back with an order: it stands for everything shown here. */
  mark?: string;
}

/** The offer of a group, channel or server to its buyer. */
export interface ChatSaleMedia extends Pick<Face, 'title' | 'avatar' | 'color'> {
  sale_id?: number;
  chat_id?: number;
  /** "server", "channel", or a group. */
  kind?: string;
  members?: number;
  messages?: number;
  /** Rubles. */
  price?: number;
  /** The service's share in percent, as the seller was told. */
  fee?: number;
  /** "pending", "done", "declined" or "cancelled". */
  status?: string;
  expires_at?: number;
  /** Sent back with an order: it stands for everything shown here. */
  mark?: string;
}

/** A message from an import, shown to the other person before they agree. */
export interface HistoryLine {
  id: number;
  name: string;
  /** It will appear as the reader's own. */
  mine: boolean;
  type: MessageType;
  text: string;
  created_at: number;
}

export interface ImportMedia {
  req_id?: number;
  /** "telegram" or "whatsapp". */
  source?: string;
  /** The numbers of messages and files. */
  count?: number;
  media?: number;
  /** The dates of its first and last message. */
  first?: number;
  last?: number;
  /** "pending", "done", "declined" or "cancelled". */
  status?: string;
}
