import type { ServerData } from '#common/records/server';
import type { Chat } from '#common/types';
import { ApiError } from '#core/api';
import { debounce } from '#core/async';
import { bus } from '#core/bus';
import { isLeaving } from '#core/chats/chats';
import { openTopics } from '#core/chats/opentopics';
import type { Events } from '#core/events';
import { showError } from '#kit/actions';
import { $, fill, h, html } from '#kit/html';
import { closeAllPages, openSide, push, type SidePanel } from '#kit/pages';
import { fault, skeletonList } from '#kit/states';
import { rollSideways } from '#kit/strip';
import { toast } from '#kit/toast';
import { openChat } from '#screens';
import { fetchServer, type ServerBase } from '../base';
import { openFirst } from '../channels/enter';
import { drawVoiceBar } from '../voice/bar';
import { followVoice, takeCall } from '../voice/joined';
import { listen } from './acts';
import { drawChannels } from './channels';
import { drawHero } from './hero';
import '../order/automodnotice';
import '../server.css';
import '../people/gamestatus';

/** The last record of each server, so that it opens at once the next time. */
const seen = new Map<number, ServerData>();
bus.on('chat_removed', (id) => void seen.delete(id));

/** The page of a server. In a wide window it replaces the chat list, beside the conversation. */
export class ServerView implements ServerBase {
  data?: ServerData;
  /** The channel that was opened last. */
  active: number | null = null;
  /** Whether conversations were opened from the side panel: they close with it. */
  hasPages = false;
  /** Whether a channel may still open by itself. Null, or false when the user has opened something else meanwhile. */
  mayOpen: (() => boolean) | null = null;

  /** Whether no other page covers it. */
  onTop = true;
  readonly el: HTMLElement;
  readonly hero: HTMLElement;
  readonly list: HTMLElement;
  readonly voice: HTMLElement;
  readonly entry: Pick<SidePanel, 'close'>;
  private readonly life = new AbortController();
  readonly signal = this.life.signal;

  constructor(
    public chat: Chat,
    readonly side: boolean,
    /** The server's page that this one replaces. */
    before?: ServerView | null,
  ) {
    before?.entry.close(true);
    this.data = seen.get(chat.id);
    this.el = h(html`
      <section class="${side ? 'srv' : 'page srv'}">
        <header class="page-head" data-about-chat></header>
        <div class="srv-scroll"><div class="srv-hero" data-about-chat><div></div><div class="chips"></div></div><div class="srv-list">${skeletonList(5)}</div></div>
        <footer class="srv-voice" hidden></footer>
      </section>`);
    this.hero = $('.srv-hero', this.el)!;
    this.list = $('.srv-list', this.el)!;
    this.voice = $('.srv-voice', this.el)!;
    rollSideways($('.chips', this.hero)!);
    drawHero(this);
    if (this.data) drawChannels(this);
    listen(this);
    const onTop = (top: boolean) => {
      this.onTop = top;
      drawVoiceBar(this);
    };
    this.entry = (side ? openSide : push)(this.el, { onClose: () => this.end(), onTop });
    this.follow();
    followVoice(this);
    drawVoiceBar(this);
  }

  render(): void {
    if (!this.data || this.signal.aborted) return;
    drawHero(this);
    drawChannels(this);
    drawVoiceBar(this);
  }

  async reload(): Promise<void> {
    const { id } = this.chat;
    /** Frames that arrive during the request: its answer may be older than they are. */
    const frames: Events['ws:gcall:state'][] = [];
    const stop = bus.on('ws:gcall:state', (frame) => void frames.push(frame));
    try {
      seen.set(id, await fetchServer(this));
      for (const frame of frames) takeCall(this, frame);
    } catch (error) {
      if (this.signal.aborted) return;
      if (!this.data) return fill(this.list, fault(error));
      // The user was removed from the server while this device was offline.
      if (error instanceof ApiError && [403, 404].includes(error.status)) this.entry.close();
      return showError(error);
    } finally {
      stop();
    }
    this.render();
    if (!this.signal.aborted) openFirst(this);
  }

  private follow(): void {
    const { signal } = this;
    const { id } = this.chat;
    const on = <E extends keyof Events>(event: E, run: (payload: Events[E]) => void) => bus.on(event, run, { signal });
    const soon = debounce(300, () => void this.reload());
    signal.addEventListener('abort', soon.cancel);
    for (const event of ['ws:topics:changed', 'msg:new', 'topic:msg', 'ws:server:events'] as const)
      on(event, ({ chat_id }) => chat_id === id && soon());
    on('forum:refresh', (chatId) => chatId === id && soon());
    on('resync', () => void this.reload());
    on(`chat:${id}`, (chat) => this.take(chat));
    on('chat_removed', (chatId) => {
      if (chatId !== id) return;
      // An open conversation of the server shows this message itself.
      if (!isLeaving(id) && !openTopics.has(id)) toast('Сервер недоступен');
      this.entry.close();
    });
  }

  private take(chat: Chat): void {
    const old = this.chat;
    this.chat = chat;
    if (chat.server === false || chat.member === false) {
      this.entry.close();
      // The server was turned back into a group.
      if (chat.server === false) void openChat(chat.id);
      return;
    }
    if (this.data) this.data.chat = chat;
    drawHero(this);
    // The record changes with every message, but the rows depend only on these fields.
    if (old.muted !== chat.muted || old.muted_topics !== chat.muted_topics) drawChannels(this);
  }

  private end(): void {
    this.life.abort();
    drawVoiceBar(this);
    if (this.side && this.hasPages) closeAllPages();
  }
}
