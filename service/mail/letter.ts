import type { MailSettings } from '#common/records/admin';
import { Allowance } from '../base/allowance';
import { asWork, type Causer, causer } from '../base/context';
import { ownOf } from '../base/own';
import { refuse } from '../base/refusal';
import { Sealing } from '../base/sealing';
import type { Service } from '../base/service';
import { type Mailbox, sendMail, tryMailbox } from './smtp';

/** The mail server of the service. Without one, letters are printed. */
export interface MailRow {
  /** There is one. */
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

/** An address to which letters can go. */
export const MAIL = /^[^\s@]+@[^\s@]+\.[a-z]{2,}$/i;

/** The settings of the surroundings go before those of the panel. */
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

/** What administrators see of it: never the password. */
export function mailSettings(service: Service): MailSettings {
  const box = mailboxOf(service);
  const row = service.db.get('mail', 1);
  const { host = '', port = 587, user = '', from = '' } = box ?? {};
  return { enabled: !!box, from_env: !!given(), last_error: row?.last_error ?? '', host, port, user, from, has_pass: !!row?.pass };
}

/** So long it holds whether the mail server took us in, in ms. */
const TRIED_FOR = 20_000;
/** What became of the last try, and of which mailbox. */
const lastOf = ownOf(() => ({ box: '', at: 0, trial: Promise.resolve(true) }));

/** Looks whether the mail server would take a letter, and tells the console and the staff's panel. */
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

/** Refuses to begin what a mailed code finishes while the mail server is down: whoever waits for the letter would wait in vain. */
export async function needMail(service: Service): Promise<void> {
  if (!(await isMailUp(service))) refuse(503, 'Почта сейчас не работает, и код не дойдёт. Попробуйте позже', { mail_down: true });
}

/** A row for what is known of a mail server that isn't set in the panel. */
const NO_BOX: MailRow = { id: 1, host: '', port: 587, user: '', from_name: '' };

/** Keeps for the staff what became of the last letter; an empty fault is none. Answers whether all is well. */
function note({ db, print }: Service, fault: string): boolean {
  if (fault) print(`Mail: ${fault}`);
  if (db.closed) return !fault;
  const row = db.get('mail', 1);
  if ((row?.last_error ?? '') !== fault) asWork(() => db.put('mail', { ...(row ?? NO_BOX), last_error: fault }));
  return !fault;
}

/** Letters that one account, or one address of strangers, may cause: some at once, as in an office on its first day, and one every ten seconds. */
const AT_ONCE = 40;
const lettersOf = ownOf(() => new Allowance<Causer>(AT_ONCE, 0.1));

/** Sends somebody a letter, once what it tells of has happened. `printed` is what the console says in its place. */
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
