/*
 * Checks how formulas are translated between the typed form and the form of files, and which
 * formulas count as well-formed. Tables of pairs pin each direction separately, because the way
 * back restores only what the parser needs, not the typed text. A walk over `FUNCTIONS` then
 * covers new entries without new cases.
 */
import { expect, test } from 'vitest';
import { FUNCTIONS, fromFileFormula, isWellFormed, toFileFormula } from '.';

test('typed formulas take the form of files', () => {
  // A comma turns into a point only inside a number: 1,5 becomes 1.5, but in A1,5 the word A1 is
  // matched first, so its comma stays.
  const forms = [
    ['СРЗНАЧ(A1:A3;5)', 'AVERAGE(A1:A3,5)'],
    ['сцеп (a1;b1)', '_xlfn.CONCAT (a1,b1)'],
    ['sum(1,5;A1,5;$A$1,5)', 'SUM(1.5,A1,5,$A$1,5)'],
    ['IF(A1=истина;ЛОЖЬ;"ИСТИНА")', 'IF(A1=TRUE,FALSE,"ИСТИНА")'],
    ['ЕСЛИ(A1="а""б;СУММ(";1;2)', 'IF(A1="а""б;СУММ(",1,2)'],
    ["'сумм(1;2)'!A1+ВПР(A1;{1;2};2)", "'сумм(1;2)'!A1+VLOOKUP(A1,{1;2},2)"],
    ['_xlfn.stdev.s(A1:A3)', '_xlfn.stdev.s(A1:A3)'],
    ['счетеслимн(A:A;1)+СТАНДОТКЛОН.В(A:A)', 'COUNTIFS(A:A,1)+_xlfn.STDEV.S(A:A)'],
    // The first name ends in a Russian Х, the second in a Latin X.
    ['ПРОСМОТРХ(1;A:A;B:B)+ПРОСМОТРX(1;A:A;B:B)', '_xlfn.XLOOKUP(1,A:A,B:B)+_xlfn.XLOOKUP(1,A:A,B:B)'],
    ['filter(A:A;B:B)', '_xlfn._xlws.FILTER(A:A,B:B)'],
    ['МОЙРАСЧЁТ(1;2)', 'МОЙРАСЧЁТ(1,2)'],
  ];
  for (const [typed, inFile] of forms) expect(toFileFormula(typed)).toBe(inFile);
});

test('formulas of files take the form that the engine reads', () => {
  // The digit after a comma is only looked at, not consumed, so in 1,2,3 the 2 can start the next
  // match. NEWER isn't in `FUNCTIONS` and keeps its prefix.
  const forms = [
    ['SUM(1,2,3)', 'SUM(1, 2, 3)'],
    ['IF(A1>0,1,0)&"1,2"', 'IF(A1>0, 1, 0)&"1,2"'],
    ['_xlfn.CONCAT(A1,"_xlfn.CONCAT(")', 'CONCAT(A1,"_xlfn.CONCAT(")'],
    ['IF(TRUE(),FALSE(),1.5)', 'IF(TRUE,FALSE,1.5)'],
    ['_xlfn._xlws.SORT(A1:A3)&_xlfn.NEWER(A1)', 'SORT(A1:A3)&_xlfn.NEWER(A1)'],
  ];
  for (const [inFile, read] of forms) expect(fromFileFormula(inFile)).toBe(read);
});

test('every function is known by both of its names, and goes into a file and back', () => {
  for (const [name, { ru, prefix = '' }] of FUNCTIONS) {
    // The last spelling has е for ё: "счет" must still give COUNT.
    for (const typed of [name, ru, ru.toLowerCase().replaceAll('ё', 'е')])
      expect(toFileFormula(`${typed}(A1)`)).toBe(`${prefix}${name}(A1)`);
    expect(fromFileFormula(`${prefix}${name}(A1)`)).toBe(`${name}(A1)`);
  }
  expect(new Set([...FUNCTIONS.values()].map(({ ru }) => ru)).size).toBe(FUNCTIONS.size);
});

test('only well-formed formulas may go into a file', () => {
  // Unknown names pass, even `__proto__`, which a plain object would seem to contain.
  const good = [
    'СУММ(A1:B2;1,5)',
    '-(-A1%)^2<=1',
    'IF(A1>0;"(";")")',
    'IF(TRUE;1;)',
    'ВПР(A1;лист2!$A:$C;2;0)',
    "'Мой ''лист'''!A1",
    'SUM(A1:INDEX(A:A;LOG10(5)))',
    '_xlfn.STDEV.S({1;2})',
    'цена * 2',
    '__proto__(1)',
    '#REF!+СЕГОДНЯ()',
  ];
  // ROUND(1) has sound syntax but too few arguments.
  const bad = [
    '',
    '1+',
    '*2',
    '--',
    '(1',
    '1)',
    '()',
    'SUM(1;2',
    'SUM(1;*2)',
    '1 2',
    'A1 B1',
    '"a',
    'ROUND(1)',
    'ВПР(1)',
    'AND()',
    'Лист9!A1',
    'Лист9!SUM(1)',
  ];
  // Size matters too: 65 nested brackets, or 9002 characters, are refused although everything is
  // closed.
  bad.push('[1]Лист2!A1', 'Таблица[Цена]', '"a"#', `${'('.repeat(65)}1${')'.repeat(65)}`, `"${'a'.repeat(9000)}"`);
  // Sheet names are given unquoted, with single apostrophes; лист2 must match Лист2.
  for (const formula of good) expect(isWellFormed(formula, ['Лист2', "Мой 'лист'"]), formula).toBe(true);
  for (const formula of bad) expect(isWellFormed(formula, ['Лист2']), formula).toBe(false);
});
