import { connect, type Socket } from 'node:net';
import { connect as connectTls } from 'node:tls';
import { own } from '#common/own';

/** A mail server, with the account and sender to use. */
export interface Mailbox {
  host: string;
  port: number;
  user: string;
  pass: string;
  /** "Vantiro <help@example.org>" */
  from: string;
}

export type Stage = 'connect' | 'greeting' | 'encryption' | 'login' | 'letter';

/** An error while sending, with the stage that was reached. */
export class MailFault extends Error {
  constructor(
    message: string,
    readonly stage: Stage,
  ) {
    super(message);
  }
}

export const addressOf = (from: string): string => /<([^<>]+)>\s*$/.exec(from)?.[1] ?? from;

const base64 = (text: string): string => Buffer.from(text).toString('base64');

/** Encodes a header's value. Line breaks are removed, or the text could add headers of its own. */
const word = (text: string): string => `=?UTF-8?B?${base64(text.replace(/[\r\n]+/g, ' '))}?=`;

/** A connection to a mail server, with one answer for each command. */
class Talk {
  private socket: Socket;
  private text = '';
  private wake = () => {};
  private fault?: Error;
  stage: Stage = 'connect';

  constructor(
    private box: Pick<Mailbox, 'host' | 'port'>,
    private timeout: number,
  ) {
    this.socket = this.secure ? connectTls({ ...box, servername: box.host }) : connect(box);
    this.socket.once(this.secure ? 'secureConnect' : 'connect', () => {
      this.stage = 'greeting';
    });
    this.watch();
  }

  /** Port 465 is encrypted from the start. The others change to encryption by STARTTLS. */
  get secure(): boolean {
    return this.box.port === 465;
  }

  private watch(): void {
    const end = (error?: Error) => {
      this.fault ??= error ?? new Error('Соединение закрыто');
      this.wake();
    };
    const { socket } = this;
    socket.setTimeout(this.timeout, () => socket.destroy(new Error('Сервер не отвечает')));
    this.socket.on('error', end).on('close', () => end());
    this.socket.on('data', (bytes) => {
      this.text += bytes;
      this.wake();
    });
  }

  async answer(wanted: number): Promise<string> {
    for (;;) {
      const whole = /^(?:\d{3}-.*\r?\n)*(\d{3})(?: .*)?\r?\n/.exec(this.text);
      if (whole) {
        this.text = this.text.slice(whole[0].length);
        if (Math.floor(Number(whole[1]) / 100) !== wanted) throw new Error(whole[0].trim().slice(0, 200));
        return whole[0];
      }
      if (this.fault) throw this.fault;
      await new Promise<void>((go) => {
        this.wake = go;
      });
    }
  }

  command(line: string, wanted = 2): Promise<string> {
    this.socket.write(`${line}\r\n`);
    return this.answer(wanted);
  }

  async encrypt(): Promise<void> {
    await this.command('STARTTLS');
    this.socket.removeAllListeners();
    this.text = '';
    this.socket = connectTls({ socket: this.socket, servername: this.box.host });
    this.watch();
    await new Promise<void>((done, fail) => this.socket.once('secureConnect', done).once('error', fail));
  }

  end(): void {
    this.socket.removeAllListeners();
    this.socket.on('error', () => {});
    this.socket.destroy();
  }
}

/** Explanations of network errors. */
const FAULTS: Record<string, string> = {
  ENOTFOUND: 'Такого сервера нет: проверьте адрес',
  EAI_AGAIN: 'Не удалось найти сервер по имени',
  ECONNREFUSED: 'Сервер не принимает соединения на этом порту',
  ECONNRESET: 'Сервер оборвал соединение',
  ETIMEDOUT: 'Сервер не отвечает',
  EHOSTUNREACH: 'До сервера не добраться',
  ENETUNREACH: 'До сервера не добраться',
};

/** Explanations for steps that the mail server refuses. */
const REFUSED: Partial<Record<Stage, string>> = {
  greeting: 'Сервер не принимает соединение',
  encryption: 'Не удалось договориться о шифровании',
  login: 'Сервер не принял логин и пароль',
  letter: 'Сервер не принял письмо',
};

/** An explanation in Russian, followed by the server's own words, which help to find the cause. */
function inWords({ message, code }: NodeJS.ErrnoException, stage: Stage): string {
  if (/^[А-Я]/.test(message)) return message;
  const words = own(FAULTS, code) ?? REFUSED[stage] ?? 'Не удалось соединиться';
  return `${words} (${message || code})`;
}

/** Connects and signs in to the mail server, and does some work there. */
async function visit(box: Mailbox, timeout: number, work?: (talk: Talk) => Promise<unknown>): Promise<void> {
  const talk = new Talk(box, timeout);
  try {
    await talk.answer(2);
    const hello = await talk.command('EHLO vantiro');
    if (!talk.secure) {
      talk.stage = 'encryption';
      // The password must not be sent without encryption.
      if (!/STARTTLS/i.test(hello) && box.user) throw new Error('Сервер не шифрует соединение, а без этого пароль не отправить');
      if (/STARTTLS/i.test(hello)) {
        await talk.encrypt();
        await talk.command('EHLO vantiro');
      }
    }
    talk.stage = 'login';
    if (box.user) await talk.command(`AUTH PLAIN ${base64(`\0${box.user}\0${box.pass}`)}`);
    talk.stage = 'letter';
    await work?.(talk);
    await talk.command('QUIT').catch(() => {});
  } catch (error) {
    throw new MailFault(inWords(error as Error, talk.stage), talk.stage);
  } finally {
    talk.end();
  }
}

/** Tests the connection and the password. */
export const tryMailbox = (box: Mailbox, timeout = 10_000): Promise<void> => visit(box, timeout);

/** Sends a letter. */
export function sendMail(box: Mailbox, to: string, subject: string, text: string): Promise<void> {
  const address = addressOf(box.from);
  const name = box.from.slice(0, -address.length - 2).trim();
  const letter = [
    `From: ${name && box.from.endsWith('>') ? `${word(name)} ` : ''}<${address}>`,
    `To: <${to}>`,
    `Subject: ${word(subject)}`,
    `Date: ${new Date().toUTCString()}`,
    ...['MIME-Version: 1.0', 'Content-Type: text/plain; charset=utf-8', 'Content-Transfer-Encoding: base64', ''],
    ...(base64(text).match(/.{1,76}/g) ?? []),
  ];
  return visit(box, 30_000, async (talk) => {
    await talk.command(`MAIL FROM:<${address}>`);
    await talk.command(`RCPT TO:<${to}>`);
    await talk.command('DATA', 3);
    await talk.command(`${letter.join('\r\n')}\r\n.`);
  });
}
