import type { Chat, Face, Me, Message, MessageMedia, Topic, User } from '#core/types';

/** Every screen that another part opens. Each loads on first use. */
export interface OpenChat {
  /** A forum topic, or its id (0 is the general one). */
  topic?: Topic | number;
  /** The message to open at. */
  jumpTo?: number;
}

export const openChat = async (id: number, preview?: Chat | null, options?: OpenChat): Promise<void> =>
  (await import('#views/chat')).openChat(id, preview, options);
export const openPrivate = async (userId: number): Promise<void> => (await import('#views/chats')).openPrivate(userId);
export const showAuth = async (
  done: (me: import('#core/types').Me) => void,
  options?: { closable?: boolean; title?: string },
): Promise<void> => (await import('#views/auth')).showAuth(done, options);

/** Stands for an opener whose screen is still to come: calling it tells the console and nothing else. */
const notYet = <A extends unknown[], R = void>(name: string) =>
  Object.assign((..._args: A) => console.debug(`"${name}" is not built yet`) as R, { notYet: true });

/** A control that would only lead to a screen still to come stays hidden. */
export const isReady = (opener: object): boolean => !('notYet' in opener);

export interface ViewerItem extends MessageMedia {
  type: 'image' | 'video';
  url: string;
}

// Whoever builds the screen takes its line off here.
export const openViewer = notYet<[items: ViewerItem[], index?: number, message?: Message | null]>('openViewer');
/** Records a video anew with fewer pixels. Answers nothing where that can't be done or gains nothing. */
export const compressVideo = notYet<[video: Blob, onProgress: (fraction: number) => void], Promise<Blob | null> | undefined>(
  'compressVideo',
);
export const openUser = notYet<[id: number]>('openUser');
export const openChatInfo = notYet<[chatId: number]>('openChatInfo');
export const chatMenuOf = notYet<[chat: Chat]>('conversation menu');
export const startCall = notYet<[user: User, video: boolean]>('startCall');
export const joinGroupCall = notYet<[chat: Chat, video: boolean, mode?: 'call' | 'room' | 'stream']>('joinGroupCall');
export const openServer = notYet<[chat: Chat]>('openServer');
export const openForum = notYet<[chat: Chat, options?: { jumpTo?: number }]>('openForum');
export const createServer = notYet<[]>('createServer');
export const openCatalog = notYet<[]>('openCatalog');
export const openInvite = notYet<[code: string]>('openInvite');
export const openHashtag = notYet<[tag: string, chatId?: number | null]>('openHashtag');
export const openMessageComments = notYet<[message: Message, chat: Chat]>('openMessageComments');
export const openOffice =
  notYet<[source: { name: string; url: string; onSend?: (data: Blob, name: string) => Promise<void> }]>('openOffice');
export const openWebApp =
  notYet<
    [options: { botId: number; url?: string | null; chatId?: number | null; source?: string; buttonText?: string; startParam?: string }]
  >('openWebApp');
export const payInvoiceLink = notYet<[slug: string]>('payInvoiceLink');
export const payInvoice = notYet<[id: number, media: MessageMedia]>('payInvoice');
export const previewTheme = notYet<[slug: string]>('previewTheme');
export const offerProxy = notYet<[query: string]>('offerProxy');
export const confirmCode = notYet<[code: string]>('confirmCode');
export const showBotcheck = notYet<[]>('showBotcheck');
export const ensureUnlocked = notYet<[chat: Chat], Promise<boolean> | undefined>('ensureUnlocked');
export const isUnlocked = notYet<[], boolean | undefined>('isUnlocked');
export const toggleChatLock = notYet<[chat: Chat, kind: 'locked' | 'hidden']>('toggleChatLock');
export const toggleBlock = notYet<[user: Face, blocked: boolean], Promise<boolean | null> | undefined>('toggleBlock');
export const reportSheet = notYet<[kind: 'user' | 'chat' | 'message', id: number, title?: string]>('reportSheet');
export const muteMember = notYet<[chat: Chat, member: User]>('muteMember');
export const pickQuote = notYet<[message: Message], Promise<string | null> | undefined>('pickQuote');
export const privateReply = notYet<[request: { user: User; text: string; from: string }]>('private reply');
export const translateInto = notYet<[message: Message]>('translateInto');
export const transcribe = notYet<[message: Message]>('transcribe');
export const addToMusic = notYet<[message: Message]>('addToMusic');
export const saveGif = notYet<[media: MessageMedia]>('saveGif');
export const addToStickers = notYet<[url: string]>('addToStickers');
export const remindAbout = notYet<[message: Message]>('remindAbout');
export const moveToFolder = notYet<[message: Message]>('moveToFolder');
export const repost = notYet<[message: Message]>('repost');
export const openAuthQr = notYet<[screen: object]>('QR sign-in');

// Start-up calls these; each belongs to a part that is still to come.
export const initAppLock = notYet<[]>('initAppLock');
export const initA11y = notYet<[]>('initA11y');
export const maybeOfferInstall = notYet<[]>('maybeOfferInstall');
export const resumeLive = notYet<[]>('resumeLive');
export const afterBoot = notYet<[]>('afterBoot');
export const syncDrafts = notYet<[]>('syncDrafts');
export const initE2E = notYet<[me: Me]>('initE2E');
export const loadShop = notYet<[]>('loadShop');
export const checkUpdate = notYet<[]>('checkUpdate');
export const startOverlay = notYet<[]>('startOverlay');
