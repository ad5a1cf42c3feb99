/*
 * Builds the styles part of a docx once, when the module loads. The table of paragraph styles
 * feeds two results: the complete part, with defaults and the normal style, and a map from which
 * single definitions can be taken by id. Both get their XML from the same function, so a style
 * can't differ between them.
 */
import { DECLARATION, WORD } from './names';

interface Style {
  id: string;
  name: string;
  paragraph: string;
  run?: string;
  /** Whether the next paragraph gets the normal style. */
  once?: boolean;
}

/**
 * `before` is in twentieths of a point and `size` in half-points: heading(1, 360, 40) has 18 pt
 * above it and 20 pt text. Outline levels count from 0, hence `level - 1`.
 */
const heading = (level: number, before: number, size: number): Style => ({
  id: `Heading${level}`,
  name: `heading ${level}`,
  once: true,
  paragraph: `<w:keepNext/><w:spacing w:before="${before}" w:after="120"/><w:outlineLvl w:val="${level - 1}"/>`,
  run: `<w:b/><w:bCs/><w:sz w:val="${size}"/><w:szCs w:val="${size}"/>`,
});

/**
 * These strings go into the XML unescaped, so they must be valid markup already.
 */
const STYLES: Style[] = [
  heading(1, 360, 40),
  heading(2, 240, 32),
  heading(3, 200, 28),
  { id: 'ListParagraph', name: 'List Paragraph', paragraph: '<w:spacing w:after="40"/><w:contextualSpacing/>' },
  {
    id: 'Quote',
    name: 'Quote',
    paragraph: '<w:pBdr><w:left w:val="single" w:sz="18" w:space="8" w:color="FF8A1F"/></w:pBdr><w:ind w:left="567"/>',
    run: '<w:i/>',
  },
  {
    id: 'Code',
    name: 'Code',
    paragraph: '<w:shd w:val="clear" w:color="auto" w:fill="F2F2F2"/><w:spacing w:after="0"/>',
    run: '<w:rFonts w:ascii="Consolas" w:hAnsi="Consolas"/><w:sz w:val="20"/>',
  },
];

/**
 * 12 pt text with 1.15 lines, as 240 is a single line. The backslashes keep the line ends out of
 * the XML.
 */
const DEFAULTS = `<w:docDefaults><w:rPrDefault><w:rPr>\
<w:rFonts w:ascii="Calibri" w:hAnsi="Calibri" w:eastAsia="Calibri" w:cs="Calibri"/>\
<w:sz w:val="24"/><w:szCs w:val="24"/><w:lang w:val="ru-RU"/></w:rPr></w:rPrDefault>\
<w:pPrDefault><w:pPr><w:spacing w:after="120" w:line="276" w:lineRule="auto"/></w:pPr></w:pPrDefault></w:docDefaults>`;

/**
 * Has no properties of its own, so paragraphs without a style show the defaults above.
 */
const NORMAL = '<w:style w:type="paragraph" w:default="1" w:styleId="Normal"><w:name w:val="Normal"/><w:qFormat/></w:style>';

const TABLE = `<w:style w:type="table" w:styleId="TableGrid"><w:name w:val="Table Grid"/><w:tblPr><w:tblCellMar>\
<w:top w:w="60" w:type="dxa"/><w:left w:w="108" w:type="dxa"/><w:bottom w:w="60" w:type="dxa"/><w:right w:w="108" w:type="dxa"/>\
</w:tblCellMar></w:tblPr></w:style>`;

/**
 * The order of the elements is fixed by the schema: name, basedOn, next, qFormat, pPr, rPr.
 */
const styleXml = ({ id, name, paragraph, run, once }: Style): string =>
  `<w:style w:type="paragraph" w:styleId="${id}"><w:name w:val="${name}"/><w:basedOn w:val="Normal"/>` +
  (once ? '<w:next w:val="Normal"/>' : '') +
  (id === 'Code' ? '' : '<w:qFormat/>') +
  `<w:pPr>${paragraph}</w:pPr>${run ? `<w:rPr>${run}</w:rPr>` : ''}</w:style>`;

/** The styles that our texts use, by id, with their names and definitions. */
export const NAMED_STYLES = new Map([
  ...STYLES.map((style): [string, [name: string, xml: string]] => [style.id, [style.name, styleXml(style)]]),
  ['TableGrid', ['Table Grid', TABLE]],
]);

export const STYLES_XML = `${DECLARATION}<w:styles xmlns:w="${WORD}">${DEFAULTS}${NORMAL}${STYLES.map(styleXml).join('')}${TABLE}</w:styles>`;
