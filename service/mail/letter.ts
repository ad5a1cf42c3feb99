import type { MailSettings } from '#common/records/admin';
import { Allowance } from '../base/allowance';
import { asWork, type Causer, causer } from '../base/context';
import { ownOf } from '../base/own';
import { refuse } from '../base/refusal';
import { Sealing } from '../base/sealing';
import type { Service } from '../base/service';
import { type Mailbox, sendMail, tryMailbox } from './smtp';

/** The mail server from the staff's panel. Without one, letters are printed to the console. */
export interface MailRow {
  /** The table has a single row. */
  id: 1;
  host: string;
  port: number;
  user: string;
  from_name: string;
  /** The password, sealed. */
  pass?: string;
  last_error?: string;
}

declare module '../base/database' {
  interface Tables {
    mail: MailRow;
  }
}

/** A plausible email address. */
export const MAIL = /^[^\s@]+@[^\s@]+\.[a-z]{2,}$/i;

/** The mail server from the environment, which comes before that of the panel. */
function given(): Mailbox | undefined {
  const { SMTP_HOST: host, SMTP_PORT: port, SMTP_USER: user = '', SMTP_PASS: pass = '', SMTP_FROM: from = user } = process.env;
  return host ? { host, port: Number(port) || 587, user, pass, from } : undefined;
}

export function mailboxOf(service: Service): Mailbox | undefined {
  const row = service.db.get('mail', 1);
  if (!row?.host) return given();
  const { host, port, user, from_name, pass } = row;
  return given() ?? { host, port, user, from: from_name || user, pass: pass ? new Sealing(service).open(pass).toString() : '' };
}

/** The settings for the panel, without the password. */
export function mailSettings(service: Service): MailSettings {
  const box = mailboxOf(service);
  const row = service.db.get('mail', 1);
  const { host = '', port = 587, user = '', from = '' } = box ?? {};
  return { enabled: !!box, from_env: !!given(), last_error: row?.last_error ?? '', host, port, user, from, has_pass: !!row?.pass };
}

/** The result of a connection test is used for so many ms. */
const TRIED_FOR = 20_000;
/** The last connection test, and for which settings it was. */
const lastOf = ownOf(() => ({ box: '', at: 0, trial: Promise.resolve(true) }));

/** Tests whether the mail server would accept a letter. Errors go to the console and the panel. */
export async function isMailUp(service: Service): Promise<boolean> {
  const mailbox = mailboxOf(service);
  if (!mailbox) return true;
  const box = JSON.stringify(mailbox);
  const last = lastOf(service);
  if (last.box !== box || Date.now() - last.at > TRIED_FOR) {
    const trial = tryMailbox(mailbox, 5000).then(
      () => note(service, ''),
      (error) => note(service, error.message),
    );
    Object.assign(last, { box, at: Date.now(), trial });
  }
  return last.trial;
}

/** Refuses requests that need a mailed code while the mail server is down. */
export async function needMail(service: Service): Promise<void> {
  if (!(await isMailUp(service))) refuse(503, 'Почта сейчас не работает, и код не дойдёт. Попробуйте позже', { mail_down: true });
}

/** Holds `last_error` when the mail server is set in the environment. */
const NO_BOX: MailRow = { id: 1, host: '', port: 587, user: '', from_name: '' };

/** Stores the last error for the staff. An empty text means that all is well, which is also returned. */
function note({ db, print }: Service, fault: string): boolean {
  if (fault) print(`Mail: ${fault}`);
  if (db.closed) return !fault;
  const row = db.get('mail', 1);
  if ((row?.last_error ?? '') !== fault) asWork(() => db.put('mail', { ...(row ?? NO_BOX), last_error: fault }));
  return !fault;
}

/** Letters that one account, or one IP address without an account, can cause: some at once, then one every ten seconds. */
const AT_ONCE = 40;
const lettersOf = ownOf(() => new Allowance<Causer>(AT_ONCE, 0.1));

/** Sends a letter once the current transaction is kept. Without a mail server, `printed` goes to the console. */
export function letter(service: Service, to: string, subject: string, text: string, printed: string): void {
  const { db, print } = service;
  const letters = lettersOf(service);
  const by = causer();
  if (by !== undefined) {
    const wait = letters.wait(by);
    if (wait) refuse(429, 'Слишком много писем. Немного подождите', { retry_at: Date.now() + Math.ceil(wait * 1000) });
    letters.take(by);
  }
  const box = mailboxOf(service);
  if (!box) return print(printed);
  db.afterwards(() => {
    sendMail(box, to, subject, text).then(
      () => note(service, ''),
      (error: Error) => note(service, error.message),
    );
  });
}
