import { honestLabel } from '#common/messages/links';
import { openLink } from '#components/links';
import { confirmDlg } from '#kit/dialog';
import { h, html } from '#kit/html';
import { letterOf } from '#kit/keys';
import { History } from './history';
import { deleteAcross, isOnEmptyLine } from './joining';
import { dress, isLook } from './letters';
import { boxAt, elementOf, emptyLine, isBlock, keepSelection, lineAt, linesIn, putCaret, settleLines, wrapLoose } from './lines';
import { entryOf, outdentEntry } from './lists';
import { onDrop, onPaste, onTextDropped } from './paste';
import { indent, outdent, setStyle, stripLine } from './styles';
import { nextCell } from './table';

/** Typing of these kinds without a pause is one undo step. */
const FLOWING = /^(?:insert(?:Composition)?Text|deleteContent(?:Back|For)ward)$/;

const LOOK_KEYS: Record<string, string | undefined> = { b: 'bold', i: 'italic', u: 'underline' };

/** Opens a link of the document. If its text names another address, the user sees the real one first. */
async function openHonestly({ textContent, href }: HTMLAnchorElement): Promise<void> {
  if (honestLabel(textContent, href) === textContent || (await confirmDlg('Открыть ссылку?', href, 'Открыть'))) openLink(href);
}

/** The editable document. Its HTML is what gets saved. */
export class Surface {
  readonly el = h(html`
    <div class="paper" data-theme="light" contenteditable="true" spellcheck="true" role="textbox" aria-multiline="true" aria-label="Документ"></div>`);
  private history!: History;
  /** The last selection. It is restored after a dialog or menu has had the focus. */
  private selected?: Range;
  private size = '';

  /** Call this after the document has loaded: later changes can be undone. */
  start(onChange: () => void, signal: AbortSignal): void {
    const { el } = this;
    document.execCommand('defaultParagraphSeparator', false, 'p');
    this.history = new History(el, onChange, signal);
    document.addEventListener('selectionchange', () => this.noteSelection(), { signal });
    el.addEventListener('beforeinput', (event) => this.beforeInput(event));
    el.addEventListener('input', () => this.afterInput());
    el.addEventListener('keydown', (event) => this.onKey(event));
    el.addEventListener('paste', (event) => onPaste(event, this));
    el.addEventListener('drop', (event) => onDrop(event, this));
    el.addEventListener('click', (event) => {
      const link = elementOf(event.target as Node).closest('a');
      if (link && (event.ctrlKey || event.metaKey)) void openHonestly(link);
    });
  }

  /** Runs a command as one undo step. */
  edit(command: (selection: Range) => void): void {
    this.select();
    this.history.begin();
    command(getSelection()!.getRangeAt(0));
  }

  /** The same for commands that change whole lines. */
  restyle(command: (lines: HTMLElement[]) => void): void {
    this.edit(() => {
      settleLines(this.el);
      const lines = linesIn(this.el, getSelection()!.getRangeAt(0));
      keepSelection(() => command(lines));
    });
  }

  /** Changes the style of the selected text, or of the text to be typed next. Other commands go to the browser. */
  format(command: string, value?: string): void {
    this.select();
    this.history.begin();
    const range = getSelection()!.getRangeAt(0);
    if (!range.collapsed && isLook(command)) {
      this.selected = dress(range, command, value);
      return this.restoreSelection();
    }
    if (/^(?:insert|delete)/.test(command) && deleteAcross(this.el, range) && command === 'delete') return;
    document.execCommand('styleWithCSS', false, 'true');
    document.execCommand(command, false, value);
  }

  /** The same while the user is still choosing, as in a colour palette. It doesn't take the focus. */
  preview(command: string, value: string): void {
    if (!this.selected || this.selected.collapsed) return;
    this.history.begin(command);
    this.selected = dress(this.selected, command, value);
  }

  /**
   * Sets the font size in points. For text to be typed next, browsers only have seven sizes: the largest is a
   * placeholder, replaced after the first letter.
   */
  setSize(points: string): void {
    this.select();
    const size = `${points}pt`;
    if (!getSelection()!.isCollapsed) return this.format('fontSize', size);
    this.size = size;
    this.format('fontSize', '7');
  }

  undo(): void {
    this.select();
    this.history.undo();
  }

  redo(): void {
    this.select();
    this.history.redo();
  }

  /** Opens a dialog and restores the selection for its answer. */
  async ask<T>(question: (selection: Range) => Promise<T>): Promise<T> {
    this.select();
    const selection = getSelection()!.getRangeAt(0).cloneRange();
    const answer = await question(selection);
    this.selected = selection;
    this.el.focus({ preventScroll: true });
    this.restoreSelection();
    return answer;
  }

  private select(): void {
    const { el, selected } = this;
    if (document.activeElement !== el) {
      el.focus({ preventScroll: true });
      if (selected?.startContainer.isConnected) this.restoreSelection();
    }
    if (!el.contains(getSelection()!.anchorNode)) putCaret(el);
  }

  private restoreSelection(): void {
    getSelection()!.removeAllRanges();
    getSelection()!.addRange(this.selected!.cloneRange());
  }

  private noteSelection(): void {
    const selection = getSelection()!;
    if (document.activeElement === this.el && selection.rangeCount) this.selected = selection.getRangeAt(0).cloneRange();
  }

  private beforeInput(event: InputEvent): void {
    const { el, history } = this;
    const { inputType } = event;
    if (inputType === 'historyUndo' || inputType === 'historyRedo') {
      event.preventDefault();
      return inputType === 'historyUndo' ? history.undo() : history.redo();
    }
    const look = /^format(Bold|Italic|Underline|StrikeThrough)$/.exec(inputType)?.[1];
    if (look && !getSelection()!.isCollapsed) {
      event.preventDefault();
      return this.format(look[0].toLowerCase() + look.slice(1));
    }
    history.begin(FLOWING.test(inputType) ? inputType : '');
    if (!event.cancelable) return;
    if (inputType === 'insertFromDrop') return onTextDropped(event, this);
    if (inputType === 'insertParagraph') {
      const line = isOnEmptyLine(el);
      if (line) {
        event.preventDefault();
        const entry = entryOf(line);
        return keepSelection(() => (entry ? outdentEntry(entry) : setStyle([line], 'p')));
      }
    }
    if (inputType.endsWith('Backward') && stripLine(el)) return event.preventDefault();
    const [range] = event.getTargetRanges();
    if (range && deleteAcross(el, range) && inputType.startsWith('delete')) event.preventDefault();
  }

  private afterInput(): void {
    const { el, size } = this;
    if (size) {
      for (const part of el.querySelectorAll<HTMLElement>('[style*="xxx-large"]')) {
        part.style.fontSize = size;
        this.size = '';
      }
    }
    if (!el.hasChildNodes()) {
      el.append(emptyLine());
      return putCaret(el.firstChild!);
    }
    let top = getSelection()?.anchorNode;
    while (top && top.parentNode !== el) top = top.parentNode;
    if (top && !isBlock(top)) keepSelection(() => wrapLoose(el));
  }

  private onKey(event: KeyboardEvent): void {
    const { ctrlKey, metaKey, altKey, shiftKey, key } = event;
    if (key === 'Tab' && !ctrlKey && !metaKey && !altKey) return this.onTab(event);
    if (!(ctrlKey || metaKey) || altKey) return;
    const letter = letterOf(event);
    // Browsers have shortcuts of their own with these keys.
    const look = shiftKey ? undefined : LOOK_KEYS[letter];
    if (letter !== 'z' && letter !== 'y' && !look) return;
    event.preventDefault();
    if (look) return this.format(look);
    if (letter === 'z' && !shiftKey) this.undo();
    else this.redo();
  }

  /**
   * Handles Tab: it indents list items, moves between table cells, and otherwise inserts a tab. Shift+Tab outside of
   * these leaves the document.
   */
  private onTab(event: KeyboardEvent): void {
    const { anchorNode } = getSelection()!;
    if (!anchorNode) return;
    const line = lineAt(this.el, anchorNode);
    const cell = boxAt(this.el, anchorNode);
    if (line && entryOf(line)) this.restyle(event.shiftKey ? outdent : indent);
    else if (cell !== this.el) this.edit(() => nextCell(cell, event.shiftKey));
    else if (event.shiftKey) return;
    else this.format('insertText', '\u2003');
    event.preventDefault();
  }
}
