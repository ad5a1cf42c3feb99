import type { Message } from '#common/types';
import type { Recording } from '../recording/recording';
import type { Attachment, TrayOptions } from './tray';

/** The answered message and the quoted part of it. */
export interface Answering {
  readonly reply: Message | null;
  readonly quote: string | null;
}

const NOBODY: Answering = { reply: null, quote: null };

/** The user's unsent draft, reply, edit and files. This class touches no element: the modules beside it draw them. */
export class Writing {
  /** The typed text. During an edit this is the text from before it. */
  draft = '';
  /** Texts that could not be sent and stand at the beginning of the draft: the next such text goes below them. */
  returned = '';
  /** The running recording of a voice message or round video. */
  recording: Recording | null = null;

  private answering = NOBODY;
  private edited: Message | null = null;
  /** The text of the edited message when the edit began. */
  editedFrom = '';
  /** Called when an edit begins or ends. */
  onEdit = () => {};
  /** The reply that the running edit has replaced for now. */
  private aside = NOBODY;
  private waiting: readonly Attachment[] = [];
  /** Why the files that wait have come back, until the user changes something about them. */
  fault = '';
  private how: TrayOptions = {};

  get reply(): Message | null {
    return this.answering.reply;
  }

  get quote(): string | null {
    return this.answering.quote;
  }

  /** The message that is being edited. */
  get editing(): Message | null {
    return this.edited;
  }

  /** The message that the draft answers, also during an edit. */
  get answered(): Answering {
    return this.edited ? this.aside : this.answering;
  }

  set answered(to: Answering) {
    if (this.edited) this.aside = to;
    else this.answering = to;
  }

  /** Ends the reply and returns it. */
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

  /** Takes over a changed message. Returns whether the bar shows it. */
  follow(message: Message): boolean {
    const { id } = message;
    if (this.aside.reply?.id === id) this.aside = { ...this.aside, reply: message };
    if (this.reply?.id === id) this.answering = { ...this.answering, reply: message };
    else if (this.edited?.id === id) this.edited = message;
    else return false;
    return true;
  }

  /** Ends the reply to a deleted message. */
  dropReply(id: number): void {
    if (this.reply?.id === id) this.answering = NOBODY;
    if (this.aside.reply?.id === id) this.aside = NOBODY;
  }

  /** The files in the tray. */
  get files(): readonly Attachment[] {
    return this.waiting;
  }

  get options(): Readonly<TrayOptions> {
    return this.how;
  }

  addFiles(files: readonly Attachment[], fault = ''): void {
    this.fault = fault;
    this.waiting = [...this.waiting, ...files];
  }

  replaceFile(old: Attachment, by: Attachment): void {
    this.fault = '';
    this.waiting = this.waiting.map((file) => (file === old ? by : file));
  }

  dropFile(gone: Attachment): void {
    this.fault = '';
    this.waiting = this.waiting.filter((file) => file !== gone);
  }

  clearFiles(): void {
    this.fault = '';
    this.waiting = [];
    this.how = {};
  }

  setOptions(options: TrayOptions): void {
    this.how = { ...this.how, ...options };
  }
}
