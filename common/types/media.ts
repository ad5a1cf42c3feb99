import type { Gift } from './money';
import type { Face, User } from './people';

/** What a message carries beside its text, by its type. */
export interface MediaOf {
  album: AlbumMedia;
  audio: AudioMedia;
  call: CallMedia;
  chat_sale: ChatSaleMedia;
  checklist: ChecklistMedia;
  contact: ContactMedia;
  dice: { emoji?: string; value?: number };
  /** All of it is in the text. */
  /** Where its encrypted file lies, when it has one. */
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
  /** Set on an automatic business reply. */
  text: { business?: string };
  transfer: { amount?: number; donate?: boolean; target?: string };
  video: PictureMedia;
  videonote: RecordingMedia;
  voice: RecordingMedia;
}

export type MessageType = keyof MediaOf;

/** A file that lies on the service. */
export interface StoredFile {
  url?: string;
  name?: string;
  size?: number;
  mime?: string;
}

/** Pixels and seconds. */
export interface MediaSize {
  w?: number;
  h?: number;
  duration?: number;
}

/** Opens once, and is gone then. */
export interface ViewOnce {
  once?: boolean;
  viewed?: boolean;
  viewed_by?: number[];
}

/** What a paid post tells before it is bought. */
export interface LockedMedia {
  locked?: boolean;
  kind?: string;
  count?: number;
  /** Sent back with an order: it stands for all that is shown here. */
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
  /** Drawn by the application itself, by its emoji or its number. */
  builtin?: 'emoji' | 'noto' | 'ghost';
  emoji?: string;
  id?: number;
  pack_id?: number;
}

export interface FileMedia extends StoredFile {
  /** "clean" once the service has looked. */
  scan?: string;
  /** The name of what was found. */
  virus?: string;
  /** Why one should think twice. */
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
  /** Metres. */
  accuracy?: number;
  title?: string;

  live?: boolean;
  /** For how many seconds it is asked to go on. */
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
  /** Several options may be chosen. */
  multiple?: boolean;
  /** The right option of a quiz, for those who have answered. */
  correct?: number;
  explanation?: string;
}

export interface PollOption {
  text: string;
  /** Ids of those who chose it. In an anonymous poll the others' say nothing but that they are different people. */
  votes?: number[];
}

/** A poll as it is sent. */
export interface NewPoll extends Omit<PollMedia, 'options'> {
  options: string[];
}

export interface ChecklistMedia {
  title?: string;
  items?: ChecklistItem[];
  others_mark?: boolean;
  others_add?: boolean;
}

/** A checklist as it is sent. */
export interface NewChecklist extends Omit<ChecklistMedia, 'items'> {
  items: string[];
}

export interface ChecklistItem {
  id?: number;
  text: string;
  done_by?: number | null;
  done_name?: string;
}

/** A game, by its kind: "ttt", "rps" or "bot". */
export type GameMedia = Partial<Crosses & Hands & BotGame>;

interface Duel {
  game: string;
  /** Up to two people by their ids. The first one began. */
  players: number[];
  names: string[];
  /** The message of the next game between the same two. */
  rematch?: number;
}

export interface Crosses extends Duel {
  /** The place that moves: 0 plays crosses, 1 noughts. */
  turn: number;
  /** Nine signs, row by row: ".", "x" or "o". */
  board: string;
  /** A person's id, or "draw". */
  winner?: number | 'draw';
  line?: number[];
  last?: number;
}

export type Hand = 'r' | 'p' | 's';

export interface Hands extends Duel {
  /** Who has chosen in this round, and what, once it is over. */
  picked: number[];
  picks: Record<number, Hand>;
  result?: number | 'draw';
  /** Rounds won, by place. */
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
  /** What is given besides rubles: months of the subscription, or a gift. */
  prize_info?: { months?: number; name?: string; emoji?: string; bg?: string[] };
  /** How many take part. */
  count?: number;
  status?: string;
  result?: User[];
  /** In the message with the results: the winners, and how many took part. */
  winners_list?: User[];
  entries?: number;
}

/** `gift` is its key in the catalogue, or "premium". */
export interface GiftMedia extends Partial<Gift> {
  gift?: string;
  /** Only the one who has it knows who gave it. */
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
  /** Sent back with an order: it stands for all that is shown here. */
  mark?: string;
}

/** A group, channel or server that its owner offers to somebody. */
export interface ChatSaleMedia extends Pick<Face, 'title' | 'avatar' | 'color'> {
  sale_id?: number;
  chat_id?: number;
  /** "server", "channel", or else a group. */
  kind?: string;
  members?: number;
  messages?: number;
  /** Rubles. */
  price?: number;
  /** The percents of it that the service keeps, as the seller was told. */
  fee?: number;
  /** "pending", "done", "declined" or "cancelled". */
  status?: string;
  expires_at?: number;
  /** Sent back with an order: it stands for all that is shown here. */
  mark?: string;
}

/** A history from elsewhere, offered to the other person of a chat. */
/** A message of a history that waits to be brought along, for whoever is to agree. */
export interface HistoryLine {
  id: number;
  name: string;
  /** It is to be under the reader's own name. */
  mine: boolean;
  type: MessageType;
  text: string;
  created_at: number;
}

export interface ImportMedia {
  req_id?: number;
  /** "telegram" or "whatsapp". */
  source?: string;
  /** How many messages and files. */
  count?: number;
  media?: number;
  /** When its first and last message were written. */
  first?: number;
  last?: number;
  /** "pending", "done", "declined" or "cancelled". */
  status?: string;
}
