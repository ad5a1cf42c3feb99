import type { Gift, Message, Sticker, StoredFile, User, WalletOperation } from '../types';

export type StaffRole = 'owner' | 'admin' | 'moderator' | 'support';

/** Open requests for the staff. Everybody gets only the counts of their own duties. */
export interface StaffCounts {
  withdrawals?: number;
  verifications?: number;
  reports?: number;
  bugs?: number;
}

/** Figures of the service. Money is in rubles. */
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

/** Figures by day, the oldest first, with a value for each label. */
export interface AdminCharts {
  labels: string[];
  users: number[];
  active: number[];
  messages: number[];
  earned: number[];
  withdrawals: number[];
  premium: number[];
}

/** What kind of request is new or was decided. `other` is for changed counts only. */
export type StaffNews = 'withdraw' | 'verify' | 'report' | 'bug' | 'team' | 'other';

/** Limits for each bot whose script the service runs. */
export interface HostingLimits {
  /** How many bots run at once. */
  max: number;
  mem_mb: number;
  quota_mb: number;
  /** Requests to other servers in a minute. */
  fetch_min: number;
  /** Share of one processor core. */
  cpu_pct: number;
}

export interface HostedProject {
  bot_id: number;
  name: string;
  username: string;
  owner?: { id: number; username: string };
  entry: string;
  status: string;
  /** Whether it should run. */
  enabled: boolean;
  /** `uptime` in ms, `mem` and `disk` in bytes. */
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
    /** A ticket of this person has changed. */
    support: { user_id: number };
  }
}

export interface StaffMember extends User {
  role: StaffRole;
  role_name: string;
}

export interface StaffTeam {
  /** The roles that the reader can give, with their names. */
  roles: Partial<Record<StaffRole, string>>;
  staff: StaffMember[];
}

export interface ActionLogEntry {
  id: number;
  action: StaffAction;
  /** Missing for actions of the console and of the service itself. */
  admin?: User;
  target?: User;
  details?: string;
  created_at: number;
}

/** An account in the staff's search. */
export interface AdminUserRow extends User {
  banned: boolean;
  /** Money is in rubles. */
  balance: number;
}

export interface AdminUserCard extends AdminUserRow {
  /** Missing for the oldest accounts. */
  created_at?: number;
  birth_date?: string | null;
  /** 0 without a subscription. */
  premium_until: number;
  ban_reason: string;
  earned: number;
  withdrawn: number;
  messages: number;
  /** The number of signed-in devices. */
  sessions: number;
  is_admin: boolean;
  /** The reader can't decide about this account: it is their own, or has an equal or higher role. */
  above: boolean;
  history: (Pick<WalletOperation, 'incoming' | 'amount' | 'comment' | 'created_at'> & { kind: string })[];
}

/** A request to withdraw rubles, with all that is needed to pay it. */
export interface WithdrawalRequest {
  id: number;
  /** Missing once the account is closed. */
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

/** A message that was sent to everybody. */
export interface Broadcast {
  id: number;
  text: string;
  image?: string;
  created_at: number;
}

/** A request for the verification badge. */
export interface VerificationRequest {
  id: number;
  user?: User;
  /** A photo of the person with the handwritten code. */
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

/** A report, with the reported thing as it was then. */
export interface AbuseReport {
  id: number;
  kind: 'message' | 'post' | 'user' | 'chat';
  reason_text: string;
  comment?: string;
  /** The person who is responsible for it. */
  target?: User & { banned: boolean };
  reports_on_target: number;
  reporter?: User;
  /** The group in which the person can be silenced. */
  chat_id?: number;
  snapshot?: ReportSnapshot;
  status: 'open' | 'resolved' | 'rejected';
  /** What the staff did about it. */
  action?: string;
  created_at: number;
}

/** A copy of the reported person, chat, message or post. */
export interface ReportSnapshot {
  name?: string;
  username?: string;
  bio?: string;
  title?: string;
  description?: string;
  chat?: string;
  /** The original author of a forwarded or imported message. */
  from?: string;
  imported?: boolean;
  text?: string;
  type?: string;
  media?: StoredFile | (StoredFile & { type?: string })[];
}

/** The IP addresses of an account, and others with the same ones. */
export interface UserAddresses {
  ips: string[];
  same_ip_users: { username: string; name: string; banned: boolean }[];
  /** What a ban by address would affect. */
  closes: { ips: string[]; users: { id: number; username: string; name: string }[] };
}

export type TicketStatus = 'open' | 'closed';

/** A conversation with the support, as the list shows it. */
export interface TicketRow {
  /** Missing once the account is closed. */
  user?: User;
  last_text: string;
  last_at: number;
  /** Messages that nobody of the staff has read. */
  unread: number;
}

export interface SupportTicket {
  ticket: { user?: User; status: TicketStatus };
  /** The oldest first. */
  messages: Message[];
  /** The account in whose name the staff answers. */
  bot_id: number;
}

export type BugStatus = 'new' | 'work' | 'fixed' | 'rejected';

/** The price of a subscription term, as administrators set it. */
export interface PlanPrice {
  /** "m1" is a single month, with which the others are compared. */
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

/** A bug that somebody has reported. */
export interface BugReport {
  id: number;
  user?: User;
  text: string;
  /** Screenshots. */
  images: string[];
  app_version: string;
  /** The browser's user agent. */
  device: string;
  created_at: number;
  status: BugStatus;
  reply?: string;
}

export interface BugReports {
  list: BugReport[];
  counts: Partial<Record<BugStatus, number>>;
}

/** A sticker pack of the service itself. */
export interface OfficialPack {
  id: number;
  title: string;
  cover?: Sticker;
  count: number;
  price: number;
  /** Free for subscribers. */
  premium: boolean;
  /** How many people have it. */
  users: number;
  /** Somebody has bought it: when deleted, it leaves the shop but stays with its buyers. */
  sold: boolean;
  /** Whether the shop shows it. */
  active: boolean;
  /** Its position in the shop. */
  sort?: number;
}

/** The mail server. Its password is never sent to the client. */
export interface MailSettings {
  enabled: boolean;
  /** The settings come from the environment and can't be changed here. */
  from_env: boolean;
  last_error: string;
  host: string;
  port: number;
  user: string;
  from: string;
  has_pass: boolean;
}

/** The result of a connection test at one port. */
export interface MailProbe {
  port: number;
  secure: 'tls' | 'starttls';
  ok: boolean;
  error?: string;
  /** Where it failed. At `connect` and `greeting`, no mail server was reached. */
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

/** A gift in the catalogue, as administrators edit it. */
export interface AdminGift extends Omit<Gift, 'limit' | 'serial'> {
  key: string;
  /** The size of a limited edition, 0 without one. */
  lim: number;
  /** How many were given so far. */
  issued: number;
  /** Whether the shop shows it. */
  active: boolean;
}

export interface GiftOffice {
  /** How many percent of the price somebody gets for returning a gift. */
  sell_pct: number;
  list: AdminGift[];
}

/** A backup of the service's data. */
export interface BackupFile {
  name: string;
  size: number;
  created_at: number;
}

/** A banned IP address. */
export interface AddressBan {
  ip: string;
  reason: string;
  created_at: number;
}
