/*
 * Runs formulas through a real sheet and engine and compares the values that come out. The tables
 * compute their formulas one after another in the same spare cell. Later tests keep an engine
 * while cells change, since results are kept between reads and a change must drop those that
 * depend on it. Those about results stored in a file settle the sheet first, so that later changes
 * count as edits.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { addr, type Cell, disp, newSheet } from '../book';
import { makeEngine, type Scalar } from '.';

/** A sheet with values and formulas by address. Formulas begin with "=". */
function sheetOf(cells: Record<string, number | string>) {
  const sheet = newSheet();
  const put = (address: string, value: number | string) => {
    const cell: Cell = typeof value === 'string' && value.startsWith('=') ? { f: value.slice(1) } : { v: value };
    sheet.cells.set(address, cell);
  };
  for (const [address, value] of Object.entries(cells)) put(address, value);
  return { sheet, put, engine: makeEngine(sheet) };
}

/** Computes each formula in Z99, on the same sheet. */
function check(cells: Record<string, number | string>, cases: [formula: string, value: Scalar][]) {
  const { put, engine } = sheetOf(cells);
  for (const [formula, value] of cases) {
    put('Z99', formula);
    // `toBe` compares with `Object.is`, so the NaN of MOD(7;0) equals itself and -0 would not pass
    // for 0.
    expect(engine.value('Z99'), formula).toBe(value);
  }
}

// The minus sign binds more tightly than the power, so -2^2 is 4, and powers go from left to
// right: 2^3^2 = 8^2 = 64. Binary noise is gone from results and comparisons, but not from a sum
// joined to a text.
test('numbers, operators and their precedence', () => {
  check({ A1: 2, B1: 3 }, [
    ['= 1 + 2 ', 3],
    ['=a1+$b$1', 5],
    ['=1,5+1', 2.5],
    ['=1e3+1.5E-1', 1000.15],
    ['=-2^2', 4],
    ['=2^3^2', 64],
    ['=--5', 5],
    ['=-5%', -0.05],
    ['=(1+2)%', 0.03],
    ['=2+3*4-6/2', 11],
    ['=1+2=3', true],
    ['=1+1&2*3', '26'],
    ['==1', 1],
    ['=0.1+0.2', 0.3],
    ['=0.1+0.2=0.3', true],
    ['=0.1+0.2>0.3', false],
    ['=(0.1+0.2)&""', '0.30000000000000004'],
    ['=244925722.6+0.05', 244925722.65],
    ['=1e300*10', 1e301],
    ['=1/1e11', 0],
    ['=2+4/1e11', 2],
  ]);
});

// "5" reckons as a number, while "1,5" and "0x10" fail. 10<"9" holds as it does for texts, where
// "1" comes before "9". A range alone gives its first cell, but joined to a text it gives them
// all: "5,да!".
test('values of other kinds are converted', () => {
  check({ A1: '', B1: '5', C1: 'да', D1: '=1=1', E1: '1,5' }, [
    ['=A1', ''],
    ['=A1=0', true],
    ['=0<>A1', false],
    ['=A1=ЛОЖЬ', true],
    ['=A1=""', true],
    ['=A1+1', 1],
    ['=B1+1', 6],
    ['=C1+1', '#ЗНАЧ!'],
    ['=E1+1', '#ЗНАЧ!'],
    ['="0x10"+1', '#ЗНАЧ!'],
    ['=D1+1', 2],
    ['=5="5"', true],
    ['=10<"9"', true],
    ['="ABC"="abc"', true],
    ['=ИСТИНА&""', 'true'],
    ['=B1:C1', '5'],
    ['=B1:C1&"!"', '5,да!'],
    ['=СУММ(B1:B2*2)', '#ЗНАЧ!'],
    ['=B1:B1*2', 10],
    ['=B1:C1=5', false],
    ['=C1&"-"&B1', 'да-5'],
    ['="a""b"', 'a"b'],
    ['=1e21&""', '1e+21'],
  ]);
});

// `CONSTRUCTOR` must not be found among the properties that JavaScript objects inherit. The А of
// `=А1` is Cyrillic, or the cell's 1 would come out. The last case nests brackets so deeply that
// the call stack may overflow, and must still end in a fault text.
test('faults have their own texts', () => {
  check({ A1: 1 }, [
    ['=1/0', '#ДЕЛ/0!'],
    ['=A1/B1', '#ДЕЛ/0!'],
    ['="a"/0', '#ДЕЛ/0!'],
    ['="a"/(1/0)', '#ДЕЛ/0!'],
    ['="a"^(1/0)', '#ЗНАЧ!'],
    ['=FOO(1)', '#ИМЯ?'],
    ['=CONSTRUCTOR(1)', '#ИМЯ?'],
    ['=A', '#ИМЯ?'],
    ['=Лист2!A1', '#ИМЯ?'],
    ['=А1', '#ИМЯ?'],
    ['=.5', '#ИМЯ?'],
    ['="abc', '#ИМЯ?'],
    ['=1+ ?', '#ИМЯ?'],
    ['=(1', '#ОШИБКА!'],
    ['=1 2', '#ОШИБКА!'],
    ['=1+', '#ОШИБКА!'],
    ['=50%%', '#ОШИБКА!'],
    ['=SUM(1;;2)', '#ОШИБКА!'],
    ['=SUM(1;2', '#ОШИБКА!'],
    ['=LOG10(5)', '#ОШИБКА!'],
    ['=IF()', '#ОШИБКА!'],
    ['=AVERAGE(B1:B3)', '#DIV/0!'],
    [`=${'('.repeat(50_000)}1${')'.repeat(50_000)}`, '#ОШИБКА!'],
  ]);
});

// A comma between digits without a space is a decimal one, so СУММ(1,5) is 1.5 and SUM(1, 5) is 6.
// Rounding has to make up for binary fractions: 1.005 is stored slightly too low, and 4.1*100
// comes out just under 410. A fault in the branch that IF doesn't choose has no effect.
// ROUND(D1:D2) takes both arguments from the range.
test('functions, by Russian and Latin names', () => {
  // A2 is a text, A4 is empty and A5 fails. SUM(A1:A4) passes over the "2" and gives 1, while
  // A1+A2 converts it and gives 3.
  check({ A1: 1, A2: '2', A3: 'x', A5: '=1/0', B1: 10, B2: 20, B3: 30, C1: 'ЛОЖЬ', C2: 'false', D1: 2.345, D2: 2 }, [
    ['=СУММ(1,5)', 1.5],
    ['=SUM(1, 5)', 6],
    ['=сумм(1;5)', 6],
    ['=SUM(A1:A4)', 1],
    ['=A1+A2', 3],
    ['=SUM(TRUE;1)', 1],
    ['=СЧЁТ(A1:A5)+СЧЕТ(A1:A5)', 2],
    ['=COUNTA(A1:A5)', 4],
    ['=AVERAGE(B1:B3;40)', 25],
    ['=СУММПРОИЗВ(B1:B3;A1:A3)', 10],
    ['=SUMPRODUCT(B1:B3)', 60],
    ['=SUMPRODUCT(B1:B3;A1:B2)', '#ИМЯ?'],
    ['=SUMPRODUCT((B1:B3>10)*B1:B3)', '#ЗНАЧ!'],
    ['=MIN(B3:A1)', 1],
    ['=MAX(A3:A4)', 0],
    ['=ROUND(2.5;0)', 3],
    ['=ROUND(-2.5;0)', -3],
    ['=ROUND(1234;-2)', 1200],
    ['=ROUND(1.005;2)', 1.01],
    ['=ROUND(1.1*1.15;2)', 1.27],
    ['=ROUND(D1:D2)', 2.35],
    ['=ROUND(1;999)', 1],
    ['=ЦЕЛОЕ(-1.5)', -2],
    ['=INT(4.1*100)', 410],
    ['=ОСТАТ(-7;3)', 2],
    ['=MOD(7;-3)', -2],
    ['=MOD(-6;3)', 0],
    ['=MOD(7;0)', Number.NaN],
    ['=СТЕПЕНЬ(2;10)', 1024],
    ['=IF(C1;1;2)', 1],
    ['=IF(C2;1;2)', 2],
    ['=IF(1>2;1)', false],
    ['=IF(1<2;1/0;A1)', '#ДЕЛ/0!'],
    ['=IF(1>2;1/0;7)', 7],
    ['=IF(TRUE;1;)', 1],
    ['=AND()', true],
    ['=OR()', false],
    ['=И(B1:B3;ИЛИ(0;B1))', true],
    ['=AND(A1:A4)', true],
    ['=AND(A1:A4;0)', false],
    ['=NOT(0)', true],
    ['=CONCAT(1;TRUE;A3:B3)', '1truex30'],
    ['=СЦЕП("(";A1;";")")', '#ИМЯ?'],
    ['=СЦЕП("(";A1;")")', '(1)'],
    ['=LEN("  абв ")', 6],
    ['=TRIM("  а  б\u00a0\n")', 'а б'],
    ['=UPPER("ёж")&LOWER("ЁЖ")', 'ЁЖёж'],
  ]);
});

test('sums, counts and averages by a criterion', () => {
  // B1:B5 are powers of two, so a sum tells which rows passed: 5 = 1 + 4 means rows 1 and 3, 18 =
  // 2 + 16 rows 2 and 5.
  const cells = { A1: 5, A2: 'abc', A3: 3, A5: 'ABC', B1: 1, B2: 2, B3: 4, B4: 8, B5: 16, C3: 2, C4: 4, D1: '=1=1', D2: 'a*', D3: '5' };
  // Empty cells pass "<>a??", hence 9 - 2 = 7, but they don't equal 0 and aren't less than 4. With
  // B1 alone as the cells to add, SUMIF still covers as many rows as it tests.
  check(cells, [
    ['=COUNTIF(A1:A5;">2")', 2],
    ['=COUNTIF(A1:A5;"abc")', 2],
    ['=COUNTIF(D1:D3;"a*")', 1],
    ['=COUNTIF(D1:D3;A1)', 1],
    ['=COUNTIF(D1:D3;TRUE)', 1],
    ['=COUNTIF(A1:A5;"")', 1],
    ['=COUNTIF(A1:A5;"<>")', 4],
    ['=COUNTIF(A1:A1048576;"<4")', 1],
    ['=COUNTIF(A1:A4;0)', 0],
    ['=COUNTIF(A1:A9;"*b*")', 2],
    ['=COUNTIF(A1:A9;"<>a??")', 7],
    ['=COUNTIF(D1:D3;"a~*")', 1],
    ['=COUNTIF(B1:B5;"<05.01.1900")', 3],
    ['=COUNTIF(A1:A5;"<>5")', 4],
    ['=SUMIF(A1:A5;">2";B1:B5)', 5],
    ['=SUMIF(A1:A5;">2")', 8],
    ['=SUMIF(A1:A5;"";B1:B5)', 8],
    ['=SUMIF(A1:A5;"ABC";B1:B5)', 18],
    ['=SUMIF(A1:A5;"<4";B1:B9)', 4],
    ['=SUMIF(A1:A5;">2";B1)', 5],
    ['=COUNTIF(A1:A5;"<b")', 2],
    ['=AVERAGEIF(C1:C4;"<5")', 3],
    ['=AVERAGEIF(A1:A5;"abc";B1:B5)', 9],
    ['=AVERAGEIF(C1:C4;">5")', '#DIV/0!'],
  ]);
});

test('whatever reckons with a failed cell fails in the same way, unless it counts or chooses', () => {
  const cells = { A1: 10, A2: '#N/A', A3: 15, B1: 1, B2: 2, B3: 3, C1: '=1/0', C2: '=A2*2', D1: 'x', D2: '#Важно!', D3: 5 };
  // Each of these must give the fault of A2 itself, so A2/0 is no division by zero, and the 0 in
  // AND(0;A1:A3) doesn't decide alone. SUMIF fails only through cells that it chooses: "<>10"
  // takes A2, ">5" doesn't.
  const failing = ['SUM(A1:A3)', 'SUM(1;A2)', 'AVERAGE(A1:B3)', 'MIN(A1:A3)', 'MAX(A1:A3)', 'SUMPRODUCT(B1:B3;A1:A3)', 'AND(0;A1:A3)'];
  failing.push('OR(A1:A3)', 'CONCAT(A1:A3)', 'A1+A2+A3', 'A2/0', '-A2', 'A2&""', 'A2=10', 'IF(A2>5;1;2)', 'ROUND(A2;0)', 'LEN(A2)', 'C2');
  failing.push('SUMIF(B1:B3;">1";A1:A3)', 'SUMIF(A1:A3;"<>10")', 'AVERAGEIF(B1:B3;2;A1:A3)');
  check(cells, [
    ...failing.map((formula): [string, Scalar] => [`=${formula}`, '#N/A']),
    ['=SUM(C1:C2)', '#ДЕЛ/0!'],
    ['=COUNT(A1:A3)', 2],
    ['=COUNTA(A1:A3)', 3],
    ['=COUNTIF(A1:A3;"#N/A")', 1],
    ['=COUNTIF(A1:A3;"*")', 0],
    ['=SUMIF(A1:A3;">5")', 25],
    ['=SUMIF(B1:B3;"<>2";A1:A3)', 25],
    ['=IF(TRUE;A1;A2)', 10],
    ['=SUM(D1:D3)', 5],
    ['=IF(D2="#N/A";1;2)', 2],
  ]);
});

test('circles end in the cell that closes them, and only if they are real', () => {
  const { engine, put } = sheetOf({ A1: '=B1+1', B1: '=A1', C1: '=SUM(C1:C3)', D1: '=IF(TRUE;1;E1)', E1: '=D1+1', F1: '=F1' });
  // D1 and E1 name each other, but IF never gets as far as E1, so there is no circle even when E1
  // is asked for first.
  expect(['A1', 'B1', 'C1', 'E1', 'D1', 'F1'].map(engine.value, engine)).toEqual(['#ЦИКЛ!', '#ЦИКЛ!', '#ЦИКЛ!', 2, 1, '#ЦИКЛ!']);
  put('B1', 4);
  expect(engine.value('A1')).toBe(5);
  // The sum outside the cycle asks for the range first.
  const shared = sheetOf({ A1: '=SUM(B1:B3)', B1: '=SUM(B1:B3)', B2: '=1+1', B3: 1 });
  // Both formulas share one range, which A1 has begun to prepare. B1 must still find itself in it,
  // or its circle would go unnoticed.
  expect([shared.engine.value('A1'), shared.engine.value('B1')]).toEqual(['#ЦИКЛ!', '#ЦИКЛ!']);
});

test('a change reaches everything that hangs on it', () => {
  const { engine, put, sheet } = sheetOf({ A1: 1, A2: 2, A3: '=A1*10', B1: '=SUM(A1:A9)', B2: '=B1&"!"', C1: '=IF(A1>5;D1;0)', D1: '=A9' });
  const values = () => ['A3', 'B1', 'B2', 'C1'].map(engine.value, engine);
  expect(values()).toEqual([10, 13, '13!', 0]);
  put('A2', 5);
  expect(values()).toEqual([10, 16, '16!', 0]);
  put('A1', 6);
  put('A9', '=A2+1');
  // B1 is 6 + 5 + 60 + 6, as the formerly empty A9 now holds a formula.
  expect(values()).toEqual([60, 77, '77!', 6]);
  put('A2', 0);
  expect(values()).toEqual([60, 67, '67!', 1]);
  // The formulas keep their text: "=A1*10" is in A2 now, and reads the cell that was there before.
  sheet.cells.moveLine({ axis: 'r', at: 0, by: -1 });
  put('A1', 7);
  expect(engine.value('A2')).toBe(70);
});

test("the date is the user's own, and that of the last change", () => {
  vi.useFakeTimers({ now: Date.UTC(2024, 1, 29, 20, 59, 58) });
  // The offset leads from local time to UTC, so -180 means three hours ahead: it is 23:59:58 on 29
  // February.
  const zone = vi.spyOn(Date.prototype, 'getTimezoneOffset').mockReturnValue(-180);
  onTestFinished(() => {
    zone.mockRestore();
    vi.useRealTimers();
  });
  const { engine, put } = sheetOf({ A1: '=СЕГОДНЯ()', A2: '=ТДАТА()', A3: '=A1+1' });
  const shown = () => ['A1', 'A2', 'A3'].map((address) => disp(engine.value(address), 'dd.mm.yyyy hh:mm'));
  expect(shown()).toEqual(['29.02.2024 00:00', '29.02.2024 23:59', '01.03.2024 00:00']);
  vi.advanceTimersByTime(5000);
  // Time alone drops no result. Any change does, even of B1, which no formula reads; A3 follows
  // through A1.
  put('B1', 1);
  expect(shown()).toEqual(['01.03.2024 00:00', '01.03.2024 00:00', '02.03.2024 00:00']);
});

test('after any changes the values are those that a new engine finds', () => {
  const { sheet, engine } = sheetOf({});
  let seed = 1;
  const random = (below: number) => (seed = (seed * 48271) % 2147483647) % below;
  /** A cell above row `r`, which avoids cycles. */
  const above = (r: number) => addr(random(4), random(r));
  // `r` counts from 0 and addresses from 1, so `D${r}` is in the row just above the formula.
  const formulas = [
    (r: number) => `SUM(${above(r)}:${above(r)})`,
    (r: number) => `${above(r)}+${above(r)}`,
    (r: number) => `IF(${above(r)}>5;${above(r)};COUNTIF(A1:D${r};${above(r)}))`,
    (r: number) => `SUM(A$1:B${r})-MAX(${above(r)}:${above(r)})`,
    (r: number) => `SUMIF(A1:A${r};">3";${above(r)}:${above(r)})`,
  ];
  for (let round = 0; round < 400; round++) {
    for (let i = random(4); i >= 0; i--) {
      const [c, r, kind] = [random(4), random(30), random(9)];
      // Kinds 0 to 4 are formulas, 5 to 7 numbers, and 8 empties the cell. Row 0 has nothing above
      // it to refer to.
      const typed = r && formulas[kind] ? { f: formulas[kind](r) } : { v: random(10) };
      sheet.cells.put(c, r, kind === 8 ? undefined : typed);
    }
    const fresh = makeEngine(sheet);
    // Only some cells are read each time, as in the grid.
    for (let i = 0; i < 40; i++) {
      // Forty reads among 120 cells leave formulas without a result. A change stops spreading at
      // those, so nothing that depends on them may still have one.
      const [c, r] = [random(4), random(30)];
      expect(engine.at(c, r), `${round}: ${addr(c, r)}`).toBe(fresh.at(c, r));
    }
  }
});

test('formulas reckon with other sheets, there and back', () => {
  const { sheet, put } = sheetOf({ A1: 2, A2: "='Мой склад'!B1*2", A3: '=СУММ(Лист3!A:A)', A4: '=Нет!A1' });
  const [store, third] = [newSheet('Мой склад'), newSheet('Лист3')];
  store.cells.set('B1', { f: 'Лист1!A1+1' });
  third.cells.set('A1', { f: 'Лист1!A2' });
  third.cells.set('A2', { f: "Лист1!A3+'мой склад'!B1" });
  const engine = makeEngine(sheet, [sheet, store, third]);
  const values = () => ['A2', 'A3', 'A4'].map((address) => engine.value(address));
  expect(values()).toEqual([6, '#ЦИКЛ!', '#ИМЯ?']);
  third.cells.set('A2', { v: 1 });
  expect(values()).toEqual([6, 7, '#ИМЯ?']);
  put('A1', 3);
  expect(values()).toEqual([8, 9, '#ИМЯ?']);
  // This moves the store's B1 to A1. The formulas still read B1, now empty, so A2 is 0 and A3 is 0
  // + 1.
  store.cells.moveLine({ axis: 'c', at: 0, by: -1 });
  expect(values()).toEqual([0, 1, '#ИМЯ?']);
});

test('long chains and running totals', () => {
  const rows = 50_000;
  const { engine, put, sheet } = sheetOf({ A1: 1, B1: 1 });
  for (let r = 1; r < rows; r++) {
    // Each formula waits for the one above, a chain too long for functions that call each other.
    sheet.cells.put(0, r, { f: `A${r}+1` });
    sheet.cells.put(1, r, { v: 1 });
    sheet.cells.put(2, r, { f: `SUM(B$1:B${r + 1})` });
    // Each cell adds 1 to the sum of the two below it. From the last row up: 1, 2, 4, 7, 12, 20,
    // 33, 54, 88, 143, and 232 in D49990.
    sheet.cells.put(3, r, { f: `SUM(D${r + 2}:D${r + 3})+1` });
  }
  expect(engine.value(`A${rows}`)).toBe(rows);
  expect(engine.value('D49990')).toBe(232);
  // This reaches more cells than `MAX_TOUCHED`, so the engine forgets all results instead of
  // following the change.
  put('A1', 2);
  put('B1', 2);
  expect(engine.value(`A${rows}`)).toBe(rows + 1);
  expect([engine.value('C2'), engine.value('C3'), engine.value(`C${rows}`)]).toEqual([3, 4, rows + 1]);
});

test('a long computation goes on from where it was left, whatever happens meanwhile', () => {
  const rows = 5000;
  const { engine, put, sheet } = sheetOf({ A1: 1, B1: '=B2', B2: '=B3', B3: '=B1' });
  for (let r = 1; r < rows; r++) sheet.cells.put(0, r, { f: `A${r}+1` });
  const askUntilKnown = (c: number, r: number, meanwhile = () => {}) => {
    let value: Scalar | undefined;
    let pauses = 0;
    for (; value === undefined; pauses++) {
      // The clock is past 0 whenever it is read, so a long computation pauses at its first look
      // and needs many calls.
      value = engine.atBy(0, c, r);
      if (pauses === 20) meanwhile();
    }
    return { value, paused: pauses > 21 };
  };
  const others = () => {
    // This needs formulas that the paused computation still holds. If they counted as running,
    // they would look like a circle. The change of A1 then outdates the results reached so far, so
    // the end must be 5000 + 1.
    expect(engine.value('A4500')).toBe(4500);
    put('A1', 2);
  };
  expect(askUntilKnown(0, rows - 1, others)).toEqual({ value: rows + 1, paused: true });
  expect(engine.value('A4500')).toBe(4501);
  expect(askUntilKnown(1, 0).value).toBe('#ЦИКЛ!');
});

test('what only other programs can compute keeps the result of its file, which is an old one once something that it hangs on changes', () => {
  const { engine, put, sheet } = sheetOf({ A1: 1, B1: 2, C1: '=D1*2', C2: '=D2*2', E1: '=FOO(A1)' });
  sheet.cells.set('D1', { f: 'FOO(A1)', fileF: 'FOO(A1)', v: 5 });
  sheet.cells.set('D2', { f: 'FOO(B1:B9)', fileF: 'FOO(B1:B9)', v: 6 });
  sheet.cells.settle();
  const old = () => {
    expect(['C1', 'C2', 'E1'].map((address) => engine.value(address))).toEqual([10, 12, '#ИМЯ?']);
    // `isOpen` only looks up what a computation has noted, so the values must be read first.
    return [engine.isOpen(2, 0), engine.isOpen(2, 1)];
  };
  expect(old()).toEqual([false, false]);
  put('A2', 1);
  expect(old()).toEqual([false, false]);
  put('A1', 2);
  expect(old()).toEqual([true, false]);
  put('B5', 1);
  expect(old()).toEqual([true, true]);
  put('A1', 1);
  // A1 has its content of the file again, so C1 is no longer open. B5 still differs.
  expect(old()).toEqual([false, true]);
});

test('a formula that has lost its cells fails, and doesn’t keep its old result', () => {
  const { sheet } = sheetOf({ A1: 2 });
  const formulas = ['A1*#REF!', 'SUM(Склад!#REF!)', '#REF!A1+1', 'SUM(A2:A4)', 'IF(A1>1,A1,#REF!)'];
  // `old` counts as a change, so the stored 7 isn't simply taken over.
  for (const [i, f] of formulas.entries()) sheet.cells.set(`A${i + 2}`, { f, fileF: f, v: 7, old: 1 });
  const engine = makeEngine(sheet);
  expect(formulas.map((_, i) => engine.value(`A${i + 2}`))).toEqual(['#REF!', '#REF!', '#REF!', '#REF!', 2]);
});

test('such a result is an old one as well when the change was early, far away or in another sheet', () => {
  const { sheet } = sheetOf({ A1: 1, B1: 5, C1: '2027-03-15' });
  for (const [address, f] of [
    ['A2', 'A1*2'],
    ['A3', 'A2*2'],
    ['B2', 'B1*2'],
  ])
    sheet.cells.set(address, { f, fileF: f });
  const other = newSheet('Склад');
  // ROW(D8) stands in D8 itself, which must not count as a circle. The quoted "A1!A1" is a text,
  // so a change of A1 must leave that formula alone.
  const file = [
    ...['FOO(A3)', 'SUM(A:A)', 'FOO(1:1)', 'SUM((B1,A1))', 'A3+Склад!A1'], // hang on A1
    ...["B2+'Склад'!A:B", 'FOO(B1:B2)', 'ROW(D8)', 'C1+30', '"A1!A1"&FOO(B1)', '_xlfn._xlws.SORT(B1:B2)'],
    ...['SUM(B1*{1;2})', 'SUMPRODUCT((B1:B2>1)*B1:B2)', 'IF(B1>0,#N/A,1)', 'FOO(B1;{"a[1]!B1";2})'],
  ];
  for (const [i, f] of file.entries()) sheet.cells.set(`D${i + 1}`, { f, fileF: f, v: 7 });
  for (const { cells } of [sheet, other]) cells.settle();
  // A new engine has to find changes made before it existed, while `open` lives through them.
  const engineNow = () => makeEngine(sheet, [sheet, other]);
  /** The formulas that keep the result of the file. */
  const kept = (engine = engineNow()) => file.filter((_, i) => engine.value(`D${i + 1}`) === 7 && !engine.isOpen(3, i));

  const open = engineNow();
  expect(kept(open)).toEqual(file);
  sheet.cells.set('A1', { v: 2 });
  // The formulas with FOO still show 7 for want of a better result, but they are open now and
  // don't count as kept.
  expect(kept(open)).toEqual(file.slice(5));
  expect(kept()).toEqual(file.slice(5));
  sheet.cells.set('A1', { v: 1 });
  expect(kept(open)).toEqual(file);
  other.cells.set('A1', { v: 1 });
  expect(kept()).toEqual(file.filter((f) => !f.includes('Склад')));
  sheet.cells.set('B2', { v: 1 });
  expect(kept()).toEqual([
    'FOO(A3)',
    'SUM(A:A)',
    'FOO(1:1)',
    'SUM((B1,A1))',
    'ROW(D8)',
    'C1+30',
    '"A1!A1"&FOO(B1)',
    ...file.slice(11).filter((f) => !f.includes('B2')),
  ]);
});
