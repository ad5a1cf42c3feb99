/** What a query can take in: a list or an object goes as JSON. */
export type Value = string | number | boolean | null | undefined | object;

/** A piece of SQL with its values, to be used in several queries. */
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

/** A column of JSON as SQLite's own functions for JSON may have it: over one damaged value they would fail the whole query. */
export const sound = (column: string): Sql => new Sql([`iif(json_valid(${column}), ${column}, NULL)`], []);
