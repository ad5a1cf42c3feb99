import type { Message } from '#common/types';
import type { Recording } from '../recording/recording';
import type { Attachment, TrayOptions } from './tray';

/** The message that is answered, and the excerpt that is quoted of it. */
export interface Answering {
  readonly reply: Message | null;
  readonly quote: string | null;
}

const NOBODY: Answering = { reply: null, quote: null };

/** What the user is about to say in a conversation. It knows no element: the modules beside it draw each part. */
export class Writing {
  /** What is typed and not sent yet. The text of a running edit is none of it. */
  draft = '';
  /** What came back of texts that could not be sent: the next one follows it. */
  returned = '';
  /** The voice message or round video that is being recorded. */
  recording: Recording | null = null;

  private answering = NOBODY;
  private edited: Message | null = null;
  /** What the edited message said when its words were taken into the field. */
  editedFrom = '';
  /** Hears when an edit begins or ends. */
  onEdit = () => {};
  /** The reply that a running edit put aside. */
  private aside = NOBODY;
  private waiting: readonly Attachment[] = [];
  private how: TrayOptions = {};

  get reply(): Message | null {
    return this.answering.reply;
  }

  get quote(): string | null {
    return this.answering.quote;
  }

  /** The user's own message that is being changed. */
  get editing(): Message | null {
    return this.edited;
  }

  /** What the draft answers, also while an edit stands in its place. */
  get answered(): Answering {
    return this.edited ? this.aside : this.answering;
  }

  set answered(to: Answering) {
    if (this.edited) this.aside = to;
    else this.answering = to;
  }

  /** Gives the reply away, to the message that goes out now. */
  takeReply(): Answering {
    const { answering } = this;
    this.answering = NOBODY;
    return answering;
  }

  edit(message: Message, from = message.text ?? ''): void {
    if (!this.edited) this.aside = this.takeReply();
    this.edited = message;
    this.editedFrom = from;
    this.onEdit();
  }

  endEdit(): void {
    this.edited = null;
    this.answering = this.aside;
    this.aside = NOBODY;
    this.onEdit();
  }

  /** A message was changed. Answers whether it is the one that is answered or edited. */
  follow(message: Message): boolean {
    const { id } = message;
    if (this.aside.reply?.id === id) this.aside = { ...this.aside, reply: message };
    if (this.reply?.id === id) this.answering = { ...this.answering, reply: message };
    else if (this.edited?.id === id) this.edited = message;
    else return false;
    return true;
  }

  /** A message is gone: nothing answers it any more. */
  dropReply(id: number): void {
    if (this.reply?.id === id) this.answering = NOBODY;
    if (this.aside.reply?.id === id) this.aside = NOBODY;
  }

  /** The files that wait above the field. */
  get files(): readonly Attachment[] {
    return this.waiting;
  }

  /** How they are sent. */
  get options(): Readonly<TrayOptions> {
    return this.how;
  }

  addFiles(files: readonly Attachment[]): void {
    this.waiting = [...this.waiting, ...files];
  }

  replaceFile(old: Attachment, by: Attachment): void {
    this.waiting = this.waiting.map((file) => (file === old ? by : file));
  }

  dropFile(gone: Attachment): void {
    this.waiting = this.waiting.filter((file) => file !== gone);
  }

  clearFiles(): void {
    this.waiting = [];
    this.how = {};
  }

  setOptions(options: TrayOptions): void {
    this.how = { ...this.how, ...options };
  }
}
