import type { Gift, Message, Sticker, StoredFile, User, WalletOperation } from '../types';

export type StaffRole = 'owner' | 'admin' | 'moderator' | 'support';

/** What waits for the people who look after the service. Each has only the numbers of what is theirs. */
export interface StaffCounts {
  withdrawals?: number;
  verifications?: number;
  reports?: number;
  bugs?: number;
}

/** How the service is doing. Money is in rubles. */
export interface AdminStats extends StaffCounts {
  users: number;
  users_today: number;
  online: number;
  messages_today: number;
  premium: number;
  verified: number;
  balances: number;
  earned_today: number;
  earned_total: number;
  withdraw_pending_sum: number;
  withdraw_paid_sum: number;
  /** The common chat, if there is one. */
  community_id?: number;
}

/** The same day by day, the oldest first: a value for each label. */
export interface AdminCharts {
  labels: string[];
  users: number[];
  active: number[];
  messages: number[];
  earned: number[];
  withdrawals: number[];
  premium: number[];
}

/** What a frame says has come or was decided; `other` where only the numbers change. */
export type StaffNews = 'withdraw' | 'verify' | 'report' | 'bug' | 'team' | 'other';

/** What each bot may take whose script the service runs. */
export interface HostingLimits {
  /** How many run at once. */
  max: number;
  mem_mb: number;
  quota_mb: number;
  /** Requests into the web a minute. */
  fetch_min: number;
  /** The share of a processor. */
  cpu_pct: number;
}

export interface HostedProject {
  bot_id: number;
  name: string;
  username: string;
  owner?: { id: number; username: string };
  entry: string;
  status: string;
  /** Whether it is to run. */
  enabled: boolean;
  /** Milliseconds, and bytes. */
  uptime: number;
  mem: number;
  disk: number;
  updates: number;
  http: number;
  error: string;
}

export interface HostingState {
  enabled: boolean;
  running: number;
  disk: number;
  isolated_net: boolean;
  settings: HostingLimits;
  projects: HostedProject[];
}

export interface HostingLog {
  logs: { level?: string; t?: number; text: string }[];
}

export type StaffAction =
  | 'ban'
  | 'unban'
  | 'autoban'
  | 'automute'
  | 'mute'
  | 'balance_add'
  | 'balance_sub'
  | 'premium_give'
  | 'premium_remove'
  | 'verify_give'
  | 'verify_remove'
  | 'verify_approve'
  | 'verify_reject'
  | 'withdraw_paid'
  | 'withdraw_reject'
  | 'report_resolve'
  | 'report_reject'
  | 'role'
  | 'broadcast'
  | 'settings'
  | 'security_settings'
  | 'prices'
  | 'ip_ban'
  | 'ip_unban'
  | 'purge'
  | 'gift'
  | 'release'
  | 'release_undo'
  | 'bot_stop'
  | 'bot_restart'
  | 'backup'
  | 'backup_fetched';

declare module '../types' {
  interface ServerFrames {
    admin: { kind: StaffNews; counts: StaffCounts };
    /** Something has changed in what this person has asked the support. */
    support: { user_id: number };
  }
}

export interface StaffMember extends User {
  role: StaffRole;
  role_name: string;
}

export interface StaffTeam {
  /** Those that the reader may give, with their names. */
  roles: Partial<Record<StaffRole, string>>;
  staff: StaffMember[];
}

export interface ActionLogEntry {
  id: number;
  action: StaffAction;
  /** Nobody, when it was done at the console or by itself. */
  admin?: User;
  target?: User;
  details?: string;
  created_at: number;
}

/** An account as administrators find it. */
export interface AdminUserRow extends User {
  banned: boolean;
  /** Rubles, here and below. */
  balance: number;
}

export interface AdminUserCard extends AdminUserRow {
  /** When they signed up; accounts from before that was kept have none. */
  created_at?: number;
  birth_date?: string | null;
  /** 0 without a subscription. */
  premium_until: number;
  ban_reason: string;
  earned: number;
  withdrawn: number;
  messages: number;
  /** Devices that are signed in. */
  sessions: number;
  is_admin: boolean;
  /** The reader themselves, an equal or somebody who may do more: others decide about them. */
  above: boolean;
  history: (Pick<WalletOperation, 'incoming' | 'amount' | 'comment' | 'created_at'> & { kind: string })[];
}

/** Rubles that somebody wants paid out, with all that is needed to pay them. */
export interface WithdrawalRequest {
  id: number;
  /** Nobody, once the account is closed. */
  user?: User & { balance: number; earned: number; banned: boolean };
  amount: number;
  method?: 'card' | 'phone' | 'game';
  method_name?: string;
  card: string;
  holder?: string;
  comment?: string;
  status: 'pending' | 'paid' | 'rejected';
  created_at: number;
  processed_at?: number;
}

/** Something that went to everybody. */
export interface Broadcast {
  id: number;
  text: string;
  image?: string;
  created_at: number;
}

/** Somebody wants the badge, and shows who they are. */
export interface VerificationRequest {
  id: number;
  user?: User;
  /** A picture of them with the code, written by hand. */
  photo: string;
  code: string;
  last_name: string;
  first_name: string;
  /** "YYYY-MM-DD" */
  birth_date: string;
  status: 'pending' | 'approved' | 'rejected';
  reason?: string;
  created_at: number;
}

/** What somebody has reported, as it looked then. */
export interface AbuseReport {
  id: number;
  kind: 'message' | 'post' | 'user' | 'chat';
  reason_text: string;
  comment?: string;
  /** Who answers for it. */
  target?: User & { banned: boolean };
  reports_on_target: number;
  reporter?: User;
  /** The group where the target can be kept from writing. */
  chat_id?: number;
  snapshot?: ReportSnapshot;
  status: 'open' | 'resolved' | 'rejected';
  /** What was done about it. */
  action?: string;
  created_at: number;
}

/** Of a person, of a chat, or of a message or post. */
export interface ReportSnapshot {
  name?: string;
  username?: string;
  bio?: string;
  title?: string;
  description?: string;
  chat?: string;
  /** Whose words they are, where somebody else has passed them on or brought them along with a history. */
  from?: string;
  imported?: boolean;
  text?: string;
  type?: string;
  media?: StoredFile | (StoredFile & { type?: string })[];
}

/** Where somebody has been, and who else was there. */
export interface UserAddresses {
  ips: string[];
  same_ip_users: { username: string; name: string; banned: boolean }[];
  /** What a ban by address would keep out. */
  closes: { ips: string[]; users: { id: number; username: string; name: string }[] };
}

export type TicketStatus = 'open' | 'closed';

/** What somebody has asked the support, as the list shows it. */
export interface TicketRow {
  /** Nobody, once the account is closed. */
  user?: User;
  last_text: string;
  last_at: number;
  /** Messages that nobody of the staff has seen. */
  unread: number;
}

export interface SupportTicket {
  ticket: { user?: User; status: TicketStatus };
  /** The oldest first. */
  messages: Message[];
  /** In whose name the staff answer. */
  bot_id: number;
}

export type BugStatus = 'new' | 'work' | 'fixed' | 'rejected';

/** What a term of the subscription costs, as administrators set it. */
export interface PlanPrice {
  /** "m1" is a single month: what the others save is reckoned from it. */
  key: string;
  title: string;
  months: number;
  price: number;
  old_price: number | null;
  badge: string;
  enabled: boolean;
}

export interface PremiumPrices {
  plans: PlanPrice[];
  /** By the keys of the plans. */
  defaults: Record<string, { title: string; price: number }>;
}

/** A fault that somebody has found. */
export interface BugReport {
  id: number;
  user?: User;
  text: string;
  /** Pictures of the screen. */
  images: string[];
  app_version: string;
  /** How the browser calls itself. */
  device: string;
  created_at: number;
  status: BugStatus;
  reply?: string;
}

export interface BugReports {
  list: BugReport[];
  counts: Partial<Record<BugStatus, number>>;
}

/** One of the service's own packs of stickers. */
export interface OfficialPack {
  id: number;
  title: string;
  cover?: Sticker;
  count: number;
  price: number;
  /** Costs subscribers nothing. */
  premium: boolean;
  /** How many people have it. */
  users: number;
  /** Somebody has paid for it: deleted, it leaves the shop and stays theirs. */
  sold: boolean;
  /** Whether the shop shows it. */
  active: boolean;
  /** Its place there. */
  sort?: number;
}

/** The mail server through which codes go out. Its password never comes back. */
export interface MailSettings {
  enabled: boolean;
  /** Set where the service was started. */
  from_env: boolean;
  last_error: string;
  host: string;
  port: number;
  user: string;
  from: string;
  has_pass: boolean;
}

/** What became of a try at one port. */
export interface MailProbe {
  port: number;
  secure: 'tls' | 'starttls';
  ok: boolean;
  error?: string;
  /** How far it came: `connect` and `greeting` mean that no mail server was reached. */
  stage?: string;
}

export interface EarningSettings {
  earn_enabled: boolean;
  earn_rate: number;
  earn_daily_cap: number;
  earn_cooldown: number;
  earn_min_len: number;
  withdraw_min: number;
  withdraw_verified: boolean;
  ref_reward: number;
  ref_min_msgs: number;
  mail?: MailSettings;
}

/** What people can give each other, as administrators see it. */
export interface AdminGift extends Omit<Gift, 'limit' | 'serial'> {
  key: string;
  /** The size of a numbered edition, 0 without one. */
  lim: number;
  /** How many copies were ever given. */
  issued: number;
  /** In the shop window. */
  active: boolean;
}

export interface GiftOffice {
  /** The percents of its price that a gift brings when it is given back. */
  sell_pct: number;
  list: AdminGift[];
}

/** A copy of the service's data. */
export interface BackupFile {
  name: string;
  size: number;
  created_at: number;
}

/** An address from which nobody gets in. */
export interface AddressBan {
  ip: string;
  reason: string;
  created_at: number;
}
