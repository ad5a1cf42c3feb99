import { bus } from '#core/bus';
import { token } from '#core/net/session';
import { socket } from '#core/net/socket';
import { inBackground } from '#core/platform';
import { state } from '#core/state';
import { onAdded } from '#kit/added';
import { $ } from '#kit/html';
import { letterOf } from '#kit/keys';
import { leavePanels } from '#kit/overlays';
import { closeAllPages, closeSide, dropWanted, handleBack, stack } from '#kit/pages';
import { switchTab } from '#kit/shell';
import { toast } from '#kit/toast';

const reconnect = (): void => {
  if (token) socket.reconnectNow();
};

const sleepWithPage = (): void => void document.documentElement.classList.toggle('paused-bg', inBackground());

/** Whether the key opens the chat search: Ctrl or Command with K or F. */
function searchKey(event: KeyboardEvent): boolean {
  const letter = letterOf(event);
  if (!/[kf]/.test(letter) || !(event.ctrlKey || event.metaKey) || event.shiftKey || event.altKey || !$('.navbar')) return false;
  return letter === 'k' || !stack.length;
}

function onKey(event: KeyboardEvent): void {
  // Phones would take an unhandled Escape for their back gesture, which would be a second step.
  if (event.key === 'Escape' && !event.isComposing && !event.defaultPrevented && handleBack()) event.preventDefault();
  if (!searchKey(event)) return;
  event.preventDefault();
  // Screens that still load must not open over the search.
  dropWanted();
  const search = () => ($('.tabs')?.inert ? closeAllPages(showSearch) : showSearch());
  const asked = leavePanels();
  if (asked) void asked.then((left) => left && search());
  else search();
}

function showSearch(): void {
  switchTab('chats');
  closeSide();
  // The tab may still be loading.
  const found = new AbortController();
  const focus = (field: HTMLInputElement) => {
    found.abort();
    field.focus();
    field.select();
  };
  onAdded<HTMLInputElement>('#tab-chats .search input', focus, { signal: found.signal });
}

const withLinks = () => import('#components/links');

/** Handles links in texts: names, tags and addresses open in the application where possible. */
function onLink(event: MouseEvent): void {
  const link = (event.target as Element).closest<HTMLAnchorElement>('a[data-mention], a[data-ext], a[data-tag]');
  if (!link || event.defaultPrevented || link.closest('.selecting')) return;
  event.preventDefault();
  // The first tap on a spoiler only shows it.
  if (link.closest('.spoiler:not(.on)')) return;
  event.stopPropagation();
  const { mention, tag } = link.dataset;
  const chat = link.closest('.chat-page') ? state.openChat : null;
  if (tag) void import('#screens').then(({ openHashtag }) => openHashtag(tag, chat));
  else void withLinks().then(({ openLink, openMention }) => (mention ? openMention(mention) : openLink(link.getAttribute('href') ?? '')));
}

/** Has texts such as "5 мин. назад" redrawn. */
function watchClock(): void {
  let day = new Date().toDateString();
  setInterval(() => {
    bus.emit('minute');
    const today = new Date().toDateString();
    if (today !== day) bus.emit('chats');
    day = today;
  }, 60_000);
}

export function installHandlers(): void {
  matchMedia('(prefers-color-scheme: light)').addEventListener('change', () => bus.emit('settings'));
  sleepWithPage();
  document.addEventListener('visibilitychange', () => {
    sleepWithPage();
    if (!document.hidden) reconnect();
  });
  window.addEventListener('quorvex:resume', () => {
    sleepWithPage();
    reconnect();
  });
  window.addEventListener('quorvex:pause', sleepWithPage);
  window.addEventListener('online', reconnect);
  document.addEventListener('keydown', onKey);
  watchClock();
  document.addEventListener('click', onLink, { capture: true });
  bus.on('outbox:refused', ({ error }) => toast(error, 4000));
}
