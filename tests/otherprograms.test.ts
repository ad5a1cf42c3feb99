/*
 * Office files and a table are sent in a chat, edited in the app's editor and downloaded again.
 * Each result is compared with a wanted file, made by changing the original directly. The CSV must
 * match byte for byte. The others are converted to PDF by soffice and compared by text and page
 * pictures, since equal documents may be packed differently.
 */
import { execFile } from 'node:child_process';
import { existsSync } from 'node:fs';
import { readdir, readFile, writeFile } from 'node:fs/promises';
import { basename, delimiter, dirname, join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { promisify } from 'node:util';
import type { Page } from '@playwright/test';
import { readZip, writeZip } from '#common/zip';
import { encoded } from '../www/app/office/decode';
import { expect, openTalk, test } from './local';

const run = promisify(execFile);
const OFFICE = join(import.meta.dirname, '../www/app/office');
const PROGRAMS = ['soffice', 'pdftotext', 'pdftoppm'];

/**
 * Looks for the bare file name in each folder of PATH, without starting the program.
 */
const has = (program: string): boolean => (process.env.PATH ?? '').split(delimiter).some((folder) => existsSync(join(folder, program)));

/** Changes some texts in a file of another program, by packing it anew. */
async function repacked(file: string, change: (part: string) => string): Promise<Buffer> {
  // Parts are read and written back as text, so the file must not hold binary parts such as
  // pictures.
  const parts = await Promise.all(
    [...readZip(new Uint8Array(await readFile(file)))].map(async ([path, part]): Promise<[string, string]> => [path, await part.text()]),
  );
  const packed = await writeZip(
    parts.map(([path, text]) => [path, change(text)]),
    '',
  );
  return Buffer.from(await packed.arrayBuffer());
}

/**
 * The table holds cases that a careless writer would alter: tabs in a .csv, doubled quotes,
 * decimal commas, a semicolon inside a field, an empty last cell and Windows line ends.
 */
const TABLE = 'Товар\tЦена\tДень\r\n"Чай ""Слон"""\t1,5\t01.02.2026\r\nКофе; молотый\t20,25\t\r\n';
const asText = async (text: string) => Buffer.from(encoded(text, { name: 'windows-1251', mark: false }));

async function typeBehind(page: Page, words: string): Promise<void> {
  // Clicking the last match and pressing End puts the cursor at the end of that line, where the
  // mark is typed.
  await page.getByRole('textbox', { name: 'Документ' }).getByText(words).last().click();
  await page.keyboard.press('End');
  await page.keyboard.type('!');
}

async function typeInto(page: Page, cell: string, text: string): Promise<void> {
  await page.getByRole('gridcell', { name: cell, exact: true }).first().click();
  await page.keyboard.type(text);
  await page.keyboard.press('Enter');
}

interface Case {
  name: string;
  before: Promise<Buffer>;
  /** An edit in our editor. */
  change(page: Page): Promise<void>;
  /** The original file with only this change. */
  after: Promise<Buffer>;
}

const letter = join(OFFICE, 'docx/act.docx');
const estimate = join(OFFICE, 'xlsx/samples/estimate.xlsx');

const CASES: Case[] = [
  {
    name: 'letter.docx',
    before: readFile(letter),
    change: (page) => typeBehind(page, 'Сумма прописью'),
    after: repacked(letter, (part) => part.replace('сто рублей.', 'сто рублей.!')),
  },
  {
    name: 'reviewed.docx',
    before: readFile(letter),
    // The full stop stands at the start of a later text run, so the wanted file gets the mark
    // inside that same run.
    change: (page) => typeBehind(page, 'Долг платят'),
    after: repacked(letter, (part) => part.replace(/( или позже.*?<w:t>)\./, '$1.!')),
  },
  {
    name: 'estimate.xlsx',
    before: readFile(estimate),
    // In the replacement below, "$135<" means the first group followed by "35<", because the
    // pattern has just one group. The cell's 10 thus becomes 35.
    change: (page) => typeInto(page, '10,00 ₽', '35'),
    // Without stored results, the other program computes all formulas.
    after: repacked(estimate, (part) => part.replace(/(<c r="C3"[^>]*><v>)10</, '$135<').replace(/<\/f><v>[^<]*<\/v>/g, '</f>')),
  },
  {
    name: 'table.csv',
    before: asText(TABLE),
    change: (page) => typeInto(page, '20,25', '21,5'),
    after: asText(TABLE.replace('20,25', '21,5')),
  },
];

/** Prints a document with the other program: its text, and a picture of each page. */
async function printed(document: string): Promise<{ words: string; pages: string[] }> {
  const pdf = document.replace(/\w+$/, 'pdf');
  const { stdout: words } = await run('pdftotext', ['-layout', pdf, '-']);
  await run('pdftoppm', ['-r', '60', '-gray', pdf, pdf]);
  // The pictures are named after the PDF, as in changed-letter.pdf-1, so the prefix keeps those of
  // other documents out.
  const pictures = (await readdir(dirname(pdf))).filter((file) => file.startsWith(`${basename(pdf)}-`)).sort();
  return { words, pages: await Promise.all(pictures.map((file) => readFile(join(dirname(pdf), file), 'base64'))) };
}

test('in files of other programs, only what somebody has changed is different', async ({ signIn }, info) => {
  // Without these programs there is nothing to compare with, so the test is skipped and doesn't
  // fail.
  test.skip(!PROGRAMS.every(has), `This journey needs ${PROGRAMS.join(', ')}`);
  test.slow();
  const file = (kind: string, name: string) => info.outputPath(`${kind}-${name}`);
  const anya = await signIn('anya', { viewport: { width: 1280, height: 800 } });
  const chat = await openTalk(anya, 'Илья Кравцов');
  for (const { name, before, change, after } of CASES) {
    await writeFile(info.outputPath(name), await before);
    await writeFile(file('wanted', name), await after);
    await chat.getByRole('button', { name: 'Прикрепить файл' }).click();
    const choosing = anya.waitForEvent('filechooser');
    await anya.getByRole('dialog', { name: 'Отправить' }).getByRole('button', { name: 'Файл' }).click();
    await (await choosing).setFiles(info.outputPath(name));
    await chat.getByRole('button', { name: 'Отправить' }).click();
    await chat.getByRole('button', { name }).click();
    await change(anya);
    const loading = anya.waitForEvent('download');
    await anya.getByRole('button', { name: 'Скачать' }).click();
    await (await loading).saveAs(file('changed', name));
    await anya.getByRole('button', { name: 'Закрыть' }).click();
  }
  // Equal bytes prove that encoding, quotes, separators and line ends outside the edited cell were
  // kept.
  expect(await readFile(file('changed', 'table.csv'))).toEqual(await readFile(file('wanted', 'table.csv')));

  const pairs = CASES.filter(({ name }) => name !== 'table.csv').map(({ name }) => [file('changed', name), file('wanted', name)]);
  // A profile of its own keeps this run apart from an office program that may already be open.
  const profile = `-env:UserInstallation=${pathToFileURL(info.outputPath('profile'))}`;
  // All PDFs go to the folder of the documents, where printed() expects them.
  await run('soffice', [profile, '--headless', '--convert-to', 'pdf', '--outdir', info.outputPath(), ...pairs.flat()]);
  for (const [changed, wanted] of pairs) {
    const [ours, theirs] = [await printed(changed), await printed(wanted)];
    expect(ours.words, changed).toBe(theirs.words);
    // Comparing truth values keeps long picture strings out of the report and shows which page
    // differs. A different number of pages fails too, as the arrays differ in length.
    expect(ours.pages.map((page, i) => page === theirs.pages[i])).toEqual(theirs.pages.map(() => true));
  }
});
