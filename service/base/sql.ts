/** A value in a query. Lists and objects are stored as JSON. */
export type Value = string | number | boolean | null | undefined | object;

/** A piece of SQL with its values, for use within queries. */
export class Sql {
  readonly text: string;
  readonly values: Value[] = [];

  constructor(strings: readonly string[], values: readonly Value[]) {
    let text = strings[0];
    values.forEach((value, at) => {
      if (value instanceof Sql) {
        text += value.text;
        this.values.push(...value.values);
      } else {
        text += '?';
        this.values.push(value);
      }
      text += strings[at + 1];
    });
    this.text = text;
  }
}

export const sql = (strings: TemplateStringsArray, ...values: Value[]): Sql => new Sql(strings, values);

/** A JSON column for SQLite's JSON functions: one damaged value would fail the whole query. */
export const sound = (column: string): Sql => new Sql([`iif(json_valid(${column}), ${column}, NULL)`], []);
