/*
 * Runs the editor pages in a real browser, inside a freshly built shell with two tabs. The tests
 * cover what opens, saving, sending, leaving, undoing and printing, mostly through the keys and
 * buttons a user has. Unsaved work is read from the class "changed", and questions from the modal
 * on show. Much of the work is asynchronous, so results are polled, and a step often has to wait
 * for the one before it to settle.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page as browser, userEvent } from 'vitest/browser';
import { writeZip } from '#common/zip';
import { ApiError } from '#core/api';
import { bus } from '#core/bus';
import { $, $$, h, html } from '#kit/html';
import { closePanels } from '#kit/overlays';
import { closeAllPages, handleBack, page, stack } from '#kit/pages';
import { buildShell, registerTab, switchTab } from '#kit/shell';
import { canOpen, newDocument, openOffice } from './screens';
import type { OfficeSource } from './types';

beforeEach(() => {
  document.body.append(h(html`<div id="app"></div>`));
  for (const id of ['chats', 'settings'] as const) registerTab(id, () => {});
  buildShell($('#app')!);
  switchTab('chats');
});

// Forced closing skips the question about unsaved work, so a test may end with a changed document
// without holding up the next.
afterEach(() => {
  vi.restoreAllMocks();
  closePanels();
  for (const entry of [...stack].reverse()) entry.close(true);
  $('#app')!.remove();
});

const toasts = (): (string | null)[] => $$('.toast').map((toast) => toast.textContent);
/**
 * An inert modal may still be in the page; it is not counted, so a dialog that is no longer active
 * can't be taken for the current one.
 */
const question = (): Element | null => $('.modal:not([inert])');
const press = (label: string): void =>
  $$('.modal:not([inert]) .btn')
    .find((button) => button.textContent === label)!
    .click();
const dirty = (): boolean => !!$('.office.changed');
const nameField = (): HTMLInputElement => $('.office-name input')!;

/**
 * The given source comes last and overrides the defaults: passing only a blob keeps the name
 * Заметки.txt.
 */
async function openText(source: Partial<OfficeSource> = {}): Promise<HTMLTextAreaElement> {
  await openOffice({ name: 'Заметки.txt', blob: new Blob(['раз']), ...source });
  return $('.office textarea')!;
}

/**
 * Setting the value from code fires no event, so the editor would not hear of the change without
 * the one sent here.
 */
function write(field: HTMLTextAreaElement, text: string): void {
  field.value = text;
  field.dispatchEvent(new InputEvent('input', { bubbles: true }));
}

/** Collects the downloaded files. */
function downloads(): { name: string; text: Promise<string> }[] {
  const files: { name: string; text: Promise<string> }[] = [];
  // Only clicks on links are replaced, so buttons still work. The content is fetched during the
  // click, in case its address is released afterwards, and ignoreBOM keeps a leading byte order
  // mark in the text, where a test can see it.
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) {
    const text = fetch(this.href).then(async (answer) => new TextDecoder('utf-8', { ignoreBOM: true }).decode(await answer.arrayBuffer()));
    files.push({ name: this.download, text });
  });
  return files;
}

test('names decide what opens', async () => {
  // The ending is compared in lower case and needs a dot, so "docx" alone has none.
  expect(['a.DOCX', 'b.json', 'c.zip', 'docx', '', undefined].map(canOpen)).toEqual([true, true, false, false, false, false]);
  await openOffice({ name: 'Доклад.pptx' });
  await openOffice({ name: 'архив.zip' });
  expect(toasts()).toEqual([expect.stringContaining('Сохраните файл как .docx'), 'Этот тип файла не открывается во встроенном редакторе']);
  expect(stack).toHaveLength(0);
  await newDocument('doc');
  expect(nameField().value).toBe('Документ.docx');
  // The hints are drawn by ::before and are not part of the text, which is why the paper itself is
  // still empty.
  expect($$('.paper > *').map((line) => getComputedStyle(line, '::before').content)).toEqual(['"Заголовок"', '"Начните печатать здесь…"']);
  expect($('.paper')!.textContent).toBe('');
});

test('a damaged file and one that can’t be had say so, and close at once', async () => {
  await openOffice({ name: 'a.docx', blob: new Blob(['no zip']) });
  expect($('.office .empty')!.textContent).toContain('Не удалось открыть');
  expect($$('.office-head > button:enabled')).toHaveLength(1);
  handleBack();
  await openOffice({ name: 'a.txt', url: `${location.origin}/not/there.txt` });
  // The page of the first file may not have left the document yet, so the last message is the one
  // to read.
  expect($$('.office .empty').at(-1)!.textContent).toContain('Не удалось загрузить файл');
  handleBack();
  expect(stack).toHaveLength(0);
});

test('a file is saved under the name that its content has', async () => {
  const files = downloads();
  // Starts with a byte order mark and has a CRLF line break. A textarea gives line breaks back as
  // a plain \n, so both have to be restored on saving.
  const field = await openText({ blob: new Blob([new Uint8Array([0xef, 0xbb, 0xbf]), 'раз\r\nдва']) });
  write(field, `${field.value}\nтри`);
  expect(dirty()).toBe(true);
  const save = (name: string) => {
    nameField().value = name;
    $('[data-act="download"]')!.click();
  };
  // A known ending is kept, a missing one is added, and an empty name falls back to the one the
  // file was opened with.
  for (const [name, saved] of [
    ['Планы.md', 'Планы.md'],
    ['Планы', 'Планы.txt'],
    ['', 'Заметки.txt'],
  ]) {
    save(name!);
    await expect.poll(() => files.at(-1)?.name).toBe(saved);
    expect(nameField().value).toBe(saved);
    await expect.poll(dirty).toBe(false);
  }
  // A set of one entry means that all three downloads had the same content, whatever their names.
  expect(new Set(await Promise.all(files.map(({ text }) => text)))).toEqual(new Set(['\ufeffраз\r\nдва\r\nтри']));
});

test('what goes from a file without having been seen is told before the first saving', async () => {
  const files = downloads();
  const word = 'http://schemas.openxmlformats.org/wordprocessingml/2006/main';
  const text = `<w:document xmlns:w="${word}"><w:body><w:p><w:r><w:t>раз</w:t><w:commentReference/><w:t>два</w:t></w:r></w:p></w:body></w:document>`;
  await openOffice({ name: 'Акт.docx', blob: await writeZip([['word/document.xml', text]], '') });
  // No input event is sent; the editor notices the change to the paper by itself, a little later.
  $('.paper p')!.textContent = 'р';
  const save = () => $('[data-act="download"]')!.click();
  await expect.poll(dirty).toBe(true);
  save();
  await expect.poll(() => question()?.textContent).toContain('примечания');
  expect($('.modal .primary')!.textContent).toBe('Сохранить копию');
  press('Отмена');
  await expect.poll(() => $$('.modal').length).toBe(0);
  // Cancelling saves nothing, and the work still counts as unsaved.
  expect([files.length, dirty()]).toEqual([0, true]);
  save();
  await expect.poll(question).toBeTruthy();
  press('Сохранить копию');
  await expect.poll(() => files.at(-1)?.name).toBe('Акт (копия).docx');
  await expect.poll(dirty).toBe(false);
  // Nobody answers a question this time, so the second file arrives only if none is asked.
  save();
  await expect.poll(() => files.length).toBe(2);
});

test('what is sent leaves with the page, unless it failed or more was written meanwhile', async () => {
  let settle = { resolve: () => {}, reject: (_: Error) => {} };
  // Each call leaves its promise open until the test settles it. A new call replaces the pair, so
  // settle belongs to the latest sending.
  const onSend = vi.fn(() => new Promise<void>((resolve, reject) => (settle = { resolve, reject })));
  const field = await openText({ onSend });
  const send = async (times: number) => {
    await userEvent.keyboard('{Control>}s{/Control}');
    await expect.poll(() => onSend.mock.calls.length).toBe(times);
  };
  write(field, 'один');
  await send(1);
  // The second Ctrl+S waits for the first.
  await userEvent.keyboard('{Control>}s{/Control}');
  settle.reject(new ApiError('Нет соединения с сервером'));
  await expect.poll(toasts).toContain('Нет соединения с сервером');
  // The call count is still 1: the keys pressed during the failed sending did not start another.
  expect([dirty(), field.value, onSend.mock.calls.length]).toEqual([true, 'один', 1]);

  await send(2);
  // Written while "один" is on its way, so the success covers only the older text and the page
  // stays open, still changed.
  write(field, 'два');
  settle.resolve();
  await expect.poll(toasts).toContain('Отправлено в чат');
  expect([dirty(), stack.length]).toEqual([true, 1]);

  const above = page({ title: 'Другая страница' });
  await userEvent.keyboard('{Control>}s{/Control}');
  above.close(true);
  await send(3);
  settle.resolve();
  // Nothing was written during this sending, so the page may close.
  await expect.poll(() => stack.length).toBe(0);
});

test('every way out asks before unsaved work is lost', async () => {
  await browser.viewport(1280, 800);
  const field = await openText();
  const [{ el }] = stack;
  write(field, 'новое');
  const swipe = (x: number, type: string) =>
    el.dispatchEvent(
      new TouchEvent(type, { bubbles: true, touches: [new Touch({ identifier: 1, target: el, clientX: x, clientY: 300 })] }),
    );
  const ways: Record<string, () => void> = {
    back: handleBack,
    button: () => $('.office [data-back]')!.click(),
    // Goes from x 5 at the left edge to 900, for which the viewport of 1280 leaves room.
    swipe: () => {
      for (const x of [5, 100, 900]) swipe(x, x === 5 ? 'touchstart' : 'touchmove');
      el.dispatchEvent(new TouchEvent('touchend', { bubbles: true }));
    },
    tab: () => switchTab('settings'),
    page: () => page({ title: 'Вместо', replace: true }),
    all: closeAllPages,
  };
  // After each cancelled way out, the same page must be there, usable and still changed, ready for
  // the next one.
  for (const [way, leave] of Object.entries(ways)) {
    leave();
    expect(question()?.textContent, way).toContain('Закрыть без сохранения?');
    press('Отмена');
    await expect.poll(() => $$('.modal').length).toBe(0);
    expect([stack.length, stack[0].el, el.inert, dirty()], way).toEqual([1, el, false, true]);
  }
  expect(document.documentElement.dataset.tab).toBe('chats');

  // dispatchEvent returns false when a listener has called preventDefault, which is how a page has
  // the browser ask before it is left.
  const unload = () => dispatchEvent(new Event('beforeunload', { cancelable: true }));
  expect(unload()).toBe(false);
  ways.tab();
  press('Закрыть');
  // The switch held up by the question is carried out once the user agrees.
  await expect.poll(() => [stack.length, document.documentElement.dataset.tab]).toEqual([0, 'settings']);
  expect(unload()).toBe(true);

  write(await openText(), 'снова');
  // After page:end, leaving is not held up, even though the text is unsaved.
  bus.emit('page:end');
  expect(unload()).toBe(true);
  await browser.viewport(390, 844);
});

test('after a download the keys still undo what was done to the document, but not while a field has the focus', async () => {
  downloads();
  await browser.viewport(1280, 800);
  // The sheet needs Enter to take over what was typed into a cell; the letter takes each key at
  // once.
  const documents = [
    ['sheet', '1{Enter}', () => $('.of-tbl td')!.textContent],
    ['doc', '1', () => $('.paper h1')!.textContent],
  ] as const;
  for (const [kind, keys, shown] of documents) {
    await newDocument(kind);
    const before = shown();
    await userEvent.keyboard(keys);
    expect(shown()).toBe('1');
    const name = nameField().value;
    await userEvent.click(nameField());
    // With the focus in the name field, Ctrl+Z takes back the x there and leaves the document's 1
    // alone.
    await userEvent.keyboard('x{Control>}z{/Control}');
    expect([shown(), nameField().value]).toEqual(['1', name]);
    const button = browser.getByRole('button', { name: 'Скачать' });
    await userEvent.click(button);
    // The focus is now on the button, outside the document, and the keys below must reach it all
    // the same.
    await expect.element(button).toHaveFocus();
    expect(dirty()).toBe(false);
    await userEvent.keyboard('{Control>}z{/Control}');
    expect(shown()).toBe(before);
    await userEvent.keyboard('{Control>}y{/Control}');
    expect(shown()).toBe('1');
    closeAllPages();
    // Undoing and redoing after the download count as changes, so there is a question to answer;
    // press would fail without one.
    press('Закрыть');
    await expect.poll(() => stack.length).toBe(0);
  }
  await browser.viewport(390, 844);
});

test('a text that is still being typed into a cell counts as work', async () => {
  downloads();
  await newDocument('sheet');
  await userEvent.keyboard('1{Enter}');
  $('[data-act="download"]')!.click();
  await expect.poll(dirty).toBe(false);
  await userEvent.keyboard('2');
  expect(dirty()).toBe(true);
  // Escape gives up the text in the cell, and the document again equals the downloaded one.
  await userEvent.keyboard('{Escape}');
  expect(dirty()).toBe(false);
  await userEvent.keyboard('3');
  handleBack();
  expect(question()?.textContent).toContain('Закрыть без сохранения?');
});

test('printing goes to the native side where there is one, else to a frame without scripts', async () => {
  const printHtml = vi.fn();
  window.QuorvexNative = { printHtml };
  await openText({ blob: new Blob(['<b>раз</b>']) });
  await userEvent.keyboard('{Control>}p{/Control}');
  // The text is escaped on its way into HTML, so tags in a file are printed as characters.
  await expect.poll(() => printHtml.mock.calls[0]).toEqual([expect.stringContaining('&lt;b&gt;раз&lt;/b&gt;'), 'Заметки.txt']);
  window.QuorvexNative = undefined;
  $('[data-act="print"]')!.click();
  const frame = () => $<HTMLIFrameElement>('iframe')?.contentWindow;
  await expect.poll(() => frame()?.document.body?.textContent).toBe('<b>раз</b>');
  // Ends only when the frame fires beforeprint, so filling the frame without printing it is not
  // enough.
  await new Promise((printed) => frame()!.addEventListener('beforeprint', printed));
});
