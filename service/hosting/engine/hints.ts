/** Explanations of common error messages, for beginners. */
const HINTS: [words: RegExp, hint: string][] = [
  [/^TypeError: cannot read property '(.+?)' of (?:undefined|null)/, 'Перед «.$1» пусто. Проверьте, откуда берётся это значение'],
  [/^TypeError: cannot set property '(.+?)' of (?:undefined|null)/, 'Записать «$1» некуда: перед точкой пусто'],
  [/^TypeError: not a function/, 'В скобках вызывается то, чего нет или что не функция. Проверьте имя перед скобками'],
  [/^TypeError: '(.+?)' is read-only/, 'То, что объявлено через const, не меняется. Объявите $1 через let'],
  [/^ReferenceError: (.+?) is not defined/, 'Имени $1 здесь нет. Проверьте, как оно написано и объявлено ли выше'],
  [/^SyntaxError: .*redefinition/, 'Это имя уже объявлено выше. Выберите другое или уберите let и const'],
  [/^SyntaxError: .* in JSON/, 'Этот текст — не JSON. Проверьте кавычки и запятые в нём'],
  [/^SyntaxError: /, 'Проверьте скобки, кавычки и запятые в этой строке и в строке над ней. Слово await работает только в функции с async'],
  [/^(?:RangeError|InternalError): .*(?:stack|recursion)/, 'Функция вызывает сама себя и не может остановиться'],
];

/** An error with a hint below it, if there is one. */
export function explained(error: string): string {
  // An error that already carries a hint, such as the one `importsHint` adds, gets no second one.
  // The first match wins, so the narrower SyntaxError patterns must stay above the general one.
  const known = error.includes('\nПодсказка: ') ? undefined : HINTS.find(([words]) => words.test(error));
  // Only the matched words are kept, because `replace` leaves everything outside the match in
  // place: run on the whole error, it would repeat the stack lines after the hint.
  const [found = ''] = known?.[0].exec(error) ?? [];
  // For `ReferenceError: x is not defined` plus stack lines, `found` is just that first line, and
  // replacing it whole fills `$1` with `x`. Errors without a known pattern come back unchanged.
  return known ? `${error}\nПодсказка: ${found.replace(known[0], known[1])}` : error;
}

/** A hint for files with `import` or `export`, which don't work here. */
export const importsHint = (source: string): string =>
  /^\s*(?:import\s.*['"]|export\s)/m.test(source)
    ? "\nПодсказка: import и export здесь не работают. Файлы проекта подключает require('./файл'), а отдаёт module.exports"
    : '';
