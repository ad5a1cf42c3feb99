/*
 * Opens the admin panel as a page with a menu and one visible tab, and keeps both in step with the
 * server. The tabs come from their own modules and are filtered by the duties of the user's role.
 * `show` is the centre: it ends the life of the previous tab, puts in a new box and lets the tab
 * draw itself there. Frames from the bus update the badges, reload the open tab through the
 * callbacks it registered, or rebuild the menu when the role changes. All these listeners end with
 * the signal of the page.
 */
import { DUTIES } from '#common/duties';
import { own } from '#common/own';
import type { StaffCounts } from '#common/records/admin';
import type { Me } from '#common/types';
import { api } from '#core/api';
import { ignore } from '#core/async';
import { bus } from '#core/bus';
import { state } from '#core/state';
import { onActs, showError } from '#kit/actions';
import { $, $$, each, fill, type Html, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { smoothly } from '#kit/motion';
import { closePanels } from '#kit/overlays';
import { isDesk, page } from '#kit/pages';
import { fault } from '#kit/states';
import { haptic } from '#kit/touch';
import { GROUPS, type StaffTab, type Tab } from './tab';
import './admin.css';

/**
 * Each module in the folder counts as a tab through its default export, without being listed here.
 * The place gives the order: position 2 in the second group becomes 1 * 100 + 2 = 102, and tabs
 * without a place get Infinity.
 */
const FOUND = Object.values(import.meta.glob<StaffTab>(['./tabs/*.ts', '!./tabs/*.test.ts'], { import: 'default', eager: true }));

/** The tabs in their order. */
const TABS = new Map(
  FOUND.map((tab) => ({ tab, at: tab.place ? GROUPS.indexOf(tab.place[0]) * 100 + tab.place[1] : Number.POSITIVE_INFINITY }))
    .sort((a, b) => (a.at < b.at ? -1 : 1))
    .map(({ tab }) => [tab.key, tab]),
);

/** The keys of the tabs that a user's role allows; empty for users who aren't staff. */
export function tabsOf(me: Me | null | undefined): readonly string[] {
  // `is_admin` comes before `staff_role`, so a user who has both is treated as 'admin'.
  const role = me?.is_admin ? 'admin' : me?.staff_role;
  const duties = role ? (own(DUTIES, role) ?? DUTIES.admin) : [];
  // The keys keep the order of `TABS`, whatever the order of the duties. The panel relies on this
  // when it compares two lists of keys and when it opens the first one.
  return [...TABS.values()].filter(({ duty }) => duties.includes(duty)).map(({ key }) => key);
}

// The settings show the number of open requests even when the panel is closed.
bus.on('ws:admin', ({ counts }) => state.me?.is_admin && bus.emit('admin:counts', counts));

function menu(keys: readonly string[]): readonly Html[] {
  const tabs = keys.map((key) => TABS.get(key)!);
  // A tab without a place fits no group, so it has no button here, though it can still be opened
  // by its key. Groups without any allowed tab are left out.
  const groups = GROUPS.map((title) => ({ title, own: tabs.filter(({ place }) => place?.[0] === title) })).filter(({ own }) => own.length);
  return each(
    groups,
    ({ title, own }) => html`
      <h3 aria-level="2">${title}</h3>
      ${own.map(
        ({ key, title, icon: name }) =>
          html`<button type="button" data-act="tab" data-id="${key}">${icon(name, 19)}<span>${title}</span><span class="badge danger" hidden></span></button>`,
      )}`,
  );
}

export function openAdmin(wanted?: string): void {
  let tabs = tabsOf(state.me);
  // Users without a single allowed tab get no page at all.
  if (!tabs.length) return;
  const { el, signal, close } = page({
    title: 'Панель администратора',
    cls: 'adm',
    replace: true,
    overList: true,
    body: html`
      <div class="page-body">
        <nav class="adm-nav" aria-label="Разделы панели">${menu(tabs)}</nav>
        <div class="adm-work">
          <header class="adm-head">
            <span class="grow"><h2></h2><small></small></span>
            <button type="button" class="icon-btn" data-act="refresh" title="Обновить" aria-label="Обновить">${icon('refresh')}</button>
          </header>
          <div class="adm-box"></div>
        </div>
      </div>`,
  });
  const [nav, work] = [$('.adm-nav', el)!, $('.adm-work', el)!];
  // The state of the open panel: the key of the visible tab, the controller that ends its work,
  // and the reloads it has registered. `show` replaces all three together.
  let current: string;
  let life = new AbortController();
  let reloads: (() => unknown)[] = [];
  signal.addEventListener('abort', () => {
    life.abort();
    // An open dialog belongs to the previous tab: confirming it now could hit the wrong account.
    closePanels();
  });

  const setCounts = (counts?: StaffCounts | null) => {
    for (const { key, waits } of TABS.values()) {
      const badge = $(`[data-id="${key}"] > .badge`, nav);
      const count = waits && counts?.[waits];
      // A count that is absent leaves the badge as it was, so partial counts do no harm. A 0 does
      // get through and hides the badge.
      if (!badge || count === undefined) continue;
      badge.hidden = !count;
      badge.textContent = count ? String(count) : '';
    }
  };

  const mark = () => {
    for (const button of $$('button', nav)) {
      const chosen = button.dataset.id === current;
      button.classList.toggle('active', chosen);
      button.ariaCurrent = chosen ? 'page' : null;
      // Centres the chosen button in the scrolling menu: a button 100 wide at 300 in a menu 360
      // wide gives 300 - 130 = 170.
      if (chosen && !isDesk()) nav.scrollTo({ left: button.offsetLeft - (nav.clientWidth - button.offsetWidth) / 2, behavior: smoothly() });
    }
  };
  const show = (key: string) => {
    const { title, sub = '', draw } = TABS.get(key)!;
    current = key;
    haptic(6);
    life.abort();
    // `life` will point to a later controller after the next switch, so everything that belongs to
    // this tab must use `own`.
    const own = (life = new AbortController());
    reloads = [];
    mark();
    $('h2', work)!.textContent = title;
    $('small', work)!.textContent = sub;
    // Late answers of the previous tab go into its old box, which is no longer in the page.
    const box = h(html`<div class="adm-box" data-tab="${key}"><span class="spin"></span></div>`);
    $('.adm-box', work)!.replaceWith(box);
    if (isDesk()) work.scrollTop = 0;
    const tab: Tab = {
      signal: own.signal,
      show,
      setCounts,
      onNews(run) {
        // A tab that was left while still loading may call this late. Its callback would otherwise
        // end up among the reloads of the tab that is open now.
        if (!own.signal.aborted) reloads.push(run);
      },
    };
    const begin = async () => {
      try {
        await draw(box, tab);
      } catch (error) {
        // An error after the tab was left, such as its own aborted request, concerns nobody any
        // more.
        if (own.signal.aborted) return;
        fill(box, fault(error));
        // Trying again goes through `show`, so the tab starts with a new box and a new signal.
        $('[data-act="again"]', box)?.addEventListener('click', () => show(key));
      }
    };
    void begin();
  };

  onActs(el, {
    tab: ({ dataset }) => show(dataset.id!),
    refresh: () => show(current),
  });
  const count = () => api.get<StaffCounts>('/api/admin/stats', { signal }).then(setCounts);
  // The reloads run side by side, and the first failure is shown without stopping the others.
  const news = () => Promise.all(reloads.map((reload) => reload())).catch(showError);
  bus.on(
    'ws:admin',
    ({ kind, counts }) => {
      // The badges change with every frame, but the open tab reloads only for its own kind of news
      // or if it wants 'all'.
      setCounts(counts);
      const wanted = TABS.get(current)?.news;
      if (wanted === kind || wanted === 'all') void news();
    },
    { signal },
  );
  // Frames about new requests were lost with the connection.
  bus.on(
    'resync',
    () => {
      count().catch(ignore);
      void news();
    },
    { signal },
  );
  // The user's role has changed: tabs may appear, or the open one may have to close.
  bus.on(
    'me:changed',
    () => {
      const now = tabsOf(state.me);
      // The open tab is no longer allowed, so the whole panel closes instead of moving to another
      // tab.
      if (!now.includes(current)) return close();
      // Other changes to the user come here too; with the same tabs the menu stays untouched.
      if (now.join() === tabs.join()) return;
      tabs = now;
      // The new buttons are neither marked nor counted: their badges start hidden, so the marking
      // and the counts have to follow.
      fill(nav, html`${menu(tabs)}`);
      mark();
      count().catch(ignore);
    },
    { signal },
  );

  count().catch(ignore);
  // A wanted tab that is unknown or not allowed gives way to the first one in the order.
  show(tabs.find((key) => key === wanted) ?? tabs[0]);
}
