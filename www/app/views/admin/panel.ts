import type { StaffCounts, StaffNews } from '#common/records/admin';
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
import { TAB_GROUPS, TABS, type TabKey } from './tables';
import './admin.css';

/** What a tab gets to know of the panel around it. */
export interface Tab {
  /** Fires when another one takes its place, and when the panel closes. Whatever the tab starts takes it. */
  signal: AbortSignal;
  /** Leaves for another tab, or draws this one anew. */
  show(key: TabKey): void;
  /** Puts numbers of what waits beside the names of the tabs. */
  setCounts(counts?: StaffCounts | null): void;
  /** The same for one tab; the others keep theirs. */
  setCount(key: TabKey, count?: number): void;
  /** What to do when something has come for this tab or may have been missed: chip, ticks and scrolling stay as they are. */
  onNews(reload: () => unknown): void;
}

/** A module of `tabs/` gives this as its default. It fills the box, and may take its time. */
export type DrawTab = (box: HTMLElement, tab: Tab) => unknown;

/** What is still to be built isn't here, and its tab isn't shown. */
const BUILT = import.meta.glob<DrawTab>(['./tabs/*.ts', '!./tabs/*.test.ts'], { import: 'default' });
const moduleOf = (key: TabKey) => BUILT[`./tabs/${TABS[key].file}.ts`];

const ORDER = Object.keys(TABS) as TabKey[];
const OF_ROLE: Record<string, readonly TabKey[]> = { moderator: ['rep', 'sup'], support: ['sup'] };

/** The tabs of somebody's role; none for those who aren't of the staff. */
export function tabsOf(me: Me | null | undefined): readonly TabKey[] {
  const role = me?.is_admin ? 'admin' : me?.staff_role;
  return role ? (OF_ROLE[role] ?? ORDER).filter(moduleOf) : [];
}

const NEWS: Partial<Record<StaffNews, TabKey>> = { withdraw: 'wd', verify: 'vf', report: 'rep', bug: 'bugs', team: 'team' };

// The settings show how much waits, whether or not the panel is open.
bus.on('ws:admin', ({ counts }) => state.me?.is_admin && bus.emit('admin:counts', counts));

function menu(tabs: readonly TabKey[]): readonly Html[] {
  const groups = TAB_GROUPS.map(([title, keys]) => ({ title, keys: keys.filter((key) => tabs.includes(key)) })).filter(
    ({ keys }) => keys.length,
  );
  return each(
    groups,
    ({ title, keys }) => html`
      <h3 aria-level="2">${title}</h3>
      ${keys.map((key) => html`<button type="button" data-act="tab" data-id="${key}">${icon(TABS[key].icon, 19)}<span>${TABS[key].title}</span><span class="badge danger" hidden></span></button>`)}`,
  );
}

export function openAdmin(wanted?: string): void {
  let tabs = tabsOf(state.me);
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
  let current: TabKey;
  let life = new AbortController();
  let reload: (() => unknown) | undefined;
  signal.addEventListener('abort', () => {
    life.abort();
    // A question about somebody's money isn't left standing over what comes next.
    closePanels();
  });

  const setCount = (key: TabKey, count = 0) => {
    const badge = $(`[data-id="${key}"] > .badge`, nav);
    if (!badge) return;
    badge.hidden = !count;
    badge.textContent = count ? String(count) : '';
  };
  const setCounts = (counts?: StaffCounts | null) => {
    if (!counts) return;
    setCount('wd', counts.withdrawals);
    setCount('vf', counts.verifications);
    if (counts.reports !== undefined) setCount('rep', counts.reports);
    if (counts.bugs !== undefined) setCount('bugs', counts.bugs);
  };

  const mark = () => {
    for (const button of $$('button', nav)) {
      const chosen = button.dataset.id === current;
      button.classList.toggle('active', chosen);
      button.ariaCurrent = chosen ? 'page' : null;
      if (chosen && !isDesk()) nav.scrollTo({ left: button.offsetLeft - (nav.clientWidth - button.offsetWidth) / 2, behavior: smoothly() });
    }
  };
  const show = (key: TabKey) => {
    current = key;
    haptic(6);
    life.abort();
    const own = (life = new AbortController());
    reload = undefined;
    mark();
    const { title, sub = '' } = TABS[key];
    $('h2', work)!.textContent = title;
    $('small', work)!.textContent = sub;
    // Whatever still comes for the tab before finds a box that is no longer shown.
    const box = h(html`<div class="adm-box" data-tab="${key}"><span class="spin"></span></div>`);
    $('.adm-box', work)!.replaceWith(box);
    if (isDesk()) work.scrollTop = 0;
    const tab: Tab = {
      signal: own.signal,
      show,
      setCounts,
      setCount,
      onNews(run) {
        if (!own.signal.aborted) reload = run;
      },
    };
    const draw = async () => {
      try {
        const drawTab = await moduleOf(key)();
        if (!own.signal.aborted) await drawTab(box, tab);
      } catch (error) {
        if (own.signal.aborted) return;
        fill(box, fault(error));
        $('[data-act="again"]', box)?.addEventListener('click', () => show(key));
      }
    };
    void draw();
  };

  onActs(el, {
    tab: ({ dataset }) => show(dataset.id as TabKey),
    refresh: () => show(current),
  });
  const count = () => api.get<StaffCounts>('/api/admin/stats', { signal }).then(setCounts);
  const news = () => Promise.resolve(reload?.()).catch(showError);
  bus.on(
    'ws:admin',
    ({ kind, counts }) => {
      setCounts(counts);
      // The overview tells of everything that waits.
      if (NEWS[kind] === current || current === 'home') void news();
    },
    { signal },
  );
  // Frames that came while the line was down are lost.
  bus.on(
    'resync',
    () => {
      count().catch(ignore);
      void news();
    },
    { signal },
  );
  // Somebody has got another role: what isn't theirs any more closes, and what has become theirs is there at once.
  bus.on(
    'me:changed',
    () => {
      const now = tabsOf(state.me);
      if (!now.includes(current)) return close();
      if (now.join() === tabs.join()) return;
      tabs = now;
      fill(nav, html`${menu(tabs)}`);
      mark();
      count().catch(ignore);
    },
    { signal },
  );

  count().catch(ignore);
  show(tabs.find((key) => key === wanted) ?? tabs[0]);
}
