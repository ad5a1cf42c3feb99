/*
 * Connects the rows of the settings with what they open. LEADS maps a row's name to a function;
 * lead() draws a row under such a name, and leadsTo() turns the same map into actions for onActs,
 * so a tap on the row finds its function by that name. Taps pass through follow(), which blocks
 * repeated taps on a name while its opener is pending and reports failures. The pages of this
 * folder are imported on demand, and signing out or deleting the account ends in a 'logout' event
 * on the bus.
 */
import { ApiError, api } from '#core/api';
import { bus } from '#core/bus';
import { chatsWithTexts } from '#core/messages/waitingtexts';
import { uploadJobs } from '#core/net/uploadjobs';
import { state } from '#core/state';
import { type Act, showError } from '#kit/actions';
import { confirmDlg } from '#kit/dialog';
import { type Html, html } from '#kit/html';
import { opens } from '#kit/opens';
import { type PageEntry, stack, stillWanted } from '#kit/pages';
import { row } from '#kit/rows';
import { toast } from '#kit/toast';
import {
  a11yPage,
  appsSheet,
  blacklistPage,
  bugReport,
  changePassword,
  checkUpdate,
  emailGate,
  encryptionPage,
  inviteFriends,
  myBotsPage,
  openAdmin,
  openChatLockSettings,
  openHiddenChats,
  openImport,
  openMusic,
  openMyBoosts,
  openPremium,
  openPrivate,
  openProtection,
  openStorage,
  openThemes,
  openUser,
  openVerify,
  openVoiceSettings,
  openWallet,
  openWallpapers,
  passkeysPage,
  proxyPage,
  scanAndConfirm,
  sessionsPage,
  supportPage,
  themeBuilder,
} from '#screens';

async function openSupport(): Promise<void> {
  // Taken before the request, so that the check after it can tell whether the user still wants the
  // chat; if they have moved on, the answer is dropped and nothing opens over what they are doing
  // now.
  const wanted = stillWanted();
  const { id } = await api.get<{ id: number }>('/api/support/bot');
  if (wanted()) await openPrivate(id);
}

/** The pages of this folder, each loaded on first use. */
const openAbout = opens(async () => (await import('./about')).about);
const openPrivacy = opens(async () => (await import('./privacy')).privacyPage);
const openSecurity = opens(async () => (await import('./security')).securityPage);
const openNotices = opens(async () => (await import('./notices')).notifyPage);
const openChatSettings = opens(async () => (await import('./chats')).chatSettingsPage);
const openFolders = opens(async () => (await import('./folders')).foldersPage);
const openIcons = opens(async () => (await import('./appicon')).appIconPage);
const openStickers = opens(async () => (await import('./stickers')).stickerPage);

async function deleteAccount(): Promise<void> {
  // The imported function resolves to true once the deletion has gone through; a cancelled or
  // refused one gives false and the user stays signed in.
  if (await (await import('./password')).deleteAccount()) bus.emit('logout');
}

async function signOut(): Promise<void> {
  // Counts running uploads and chats with texts still waiting to go out. Either one adds the
  // warning to the dialog; with neither, the dialog has just its title.
  const unsent = uploadJobs.size || chatsWithTexts().size;
  const lost = unsent ? 'Часть сообщений ещё не отправлена. Если выйти сейчас, они пропадут.' : '';
  if (await confirmDlg('Выйти из аккаунта?', lost, 'Выйти', true)) bus.emit('logout');
}

/** What the rows of the settings open. */
const LEADS = {
  // Wrapped in a function so that state.me is read at the tap: this map is built when the module
  // loads, when there may be no user yet.
  profile: () => openUser(state.me!.id),
  admin: openAdmin,
  wallet: openWallet,
  premium: openPremium,
  boosts: openMyBoosts,
  verify: openVerify,
  privacy: openPrivacy,
  security: openSecurity,
  notify: openNotices,
  chatset: openChatSettings,
  storage: openStorage,
  a11y: a11yPage,
  proxy: proxyPage,
  music: openMusic,
  bots: myBotsPage,
  apps: appsSheet,
  import: openImport,
  support: openSupport,
  logout: signOut,
  invite: inviteFriends,
  bug: bugReport,
  about: openAbout,
  project: supportPage,
  // This one and the next are wrapped because they need options, while the openers are called
  // without arguments.
  update: () => checkUpdate({ manual: true }),
  email: () => emailGate({ closable: true }),
  password: changePassword,
  sessions: sessionsPage,
  qrscan: scanAndConfirm,
  protection: openProtection,
  encinfo: encryptionPage,
  chatlock: openChatLockSettings,
  hiddenchats: openHiddenChats,
  blacklist: blacklistPage,
  voiceset: openVoiceSettings,
  apptheme: openThemes,
  themebuilder: themeBuilder,
  passkeys: passkeysPage,
  delete: deleteAccount,
  wallpaper: openWallpapers,
  appicon: openIcons,
  folders: openFolders,
  stickers: openStickers,
} satisfies Record<string, () => unknown>;

/**
 * Derived from the map, so a row drawn with lead() under a name that has no opener fails to
 * compile.
 */
export type Lead = keyof typeof LEADS;

/** A row of the settings that opens `name`. */
export const lead = (name: Lead, label: string | Html, options: Parameters<typeof row>[2]): Html => row(name, label, options);

/** A list without the missing rows; false when all are missing. */
export const listOf = (...rows: (Html | false)[]): Html | false => rows.some(Boolean) && html`<div class="list">${rows}</div>`;

/**
 * Names whose opener hasn't finished. It is shared by the whole module, so two sets of actions
 * made by leadsTo() block each other's repeated taps too.
 */
const opening = new Set<string>();

/** A page may take a moment to load: further taps on its row are ignored until then. */
async function follow(name: string, open: () => unknown): Promise<void> {
  if (opening.has(name)) return;
  opening.add(name);
  try {
    // Awaited, so the name stays blocked until the opener settles. For signOut that includes the
    // time its dialog is open.
    await open();
  } catch (error) {
    // An ApiError comes from the service and is shown through showError; other errors get the
    // general message below.
    if (error instanceof ApiError) return showError(error);
    // The page's module didn't load. The browser's message is of no use to the user.
    console.error(error);
    toast('Не удалось открыть. Проверьте сеть и попробуйте ещё раз');
  } finally {
    // Runs after a failure as well; otherwise one failed load would leave the row dead until the
    // app is restarted.
    opening.delete(name);
  }
}

/** The actions of the rows, for `onActs`. `onPage` gets each opened page. */
export const leadsTo = (onPage?: (name: string, page: PageEntry) => void): Record<string, Act> =>
  Object.fromEntries(
    Object.entries(LEADS).map(([name, open]) => [
      name,
      async () => {
        // Remembered to detect a new page: onPage is called when the front of the stack differs
        // afterwards. An opener that leaves the stack alone, such as a cancelled sign-out, reports
        // nothing.
        const before = stack[0];
        await follow(name, () => open());
        if (stack[0] && stack[0] !== before) onPage?.(name, stack[0]);
      },
    ]),
  );

/**
 * The plain set for pages that don't need to know what was opened; those pages spread it into
 * their own actions or pass it on as it is.
 */
export const leads = leadsTo();
