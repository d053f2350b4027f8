import { asNumber, type Fields } from '#core/kit/answers';
import { readNumber } from '#core/kit/typedNumber';
import { vocabulary } from '#ui/badges/vocabulary';
import type { CatalogItem } from '../../services/externalDiagnosticsService';
import type { CatalogRow } from '../../services/providerCatalogService';

export const CATALOG_MAPPING_STATUSES = vocabulary({
  unmapped: ['Unmapped', 'warning'],
  review: ['Review', 'warning'],
  mapped: ['Mapped', 'good'],
});
export const STANDARD_SYSTEMS = ['LOINC', 'DICOM', 'SNOMED CT', 'LOCAL'];
export const DOMAINS = vocabulary({
  lab: ['Lab'],
  imaging: ['Imaging'],
});

/** Headings that providers write, without spaces, underscores and capitals. */
const CATALOG_CSV_HEADER_ALIASES: Record<string, keyof CatalogRow> = {
  localcode: 'localCode',
  code: 'localCode',
  testcode: 'localCode',
  name: 'name',
  test: 'name',
  testname: 'name',
  description: 'name',
  domain: 'domain',
  type: 'domain',
  standardcode: 'standardCode',
  loinc: 'standardCode',
  dicom: 'standardCode',
  standardsystem: 'standardSystem',
  system: 'standardSystem',
  codesystem: 'standardSystem',
  price: 'price',
  cost: 'price',
  fee: 'price',
  specimen: 'specimenType',
  specimentype: 'specimenType',
  sample: 'specimenType',
  modality: 'modality',
  aoe: 'aoeRequired',
  aoerequired: 'aoeRequired',
};

const fieldOf = (heading: string): keyof CatalogRow | undefined => {
  const name = heading
    .trim()
    .toLowerCase()
    .replace(/[\s_]+/g, '');
  return Object.hasOwn(CATALOG_CSV_HEADER_ALIASES, name) ? CATALOG_CSV_HEADER_ALIASES[name] : undefined;
};

const READERS: Partial<Record<keyof CatalogRow, (cell: string) => unknown>> = {
  // Prices have no thousandths: "1,500" is said, and taken as 1500.
  price: cell => {
    const read = readNumber(cell);
    return read.state === 'unclear' ? read.values[0] : read.state === 'number' ? read.value : undefined;
  },
  aoeRequired: cell => /^(y|yes|true|1)$/i.test(cell),
  domain: cell => (/^imaging$/i.test(cell) ? 'imaging' : 'lab'),
  standardSystem: cell => cell.toUpperCase(),
};

export interface CatalogSheet {
  items: CatalogRow[];
  /** What is left out or worth a look, by its line in the file. */
  remarks: { line: number; name?: string; text: string; wrong?: boolean }[];
  /** In which line of the file each code stands. */
  lines: ReadonlyMap<unknown, number>;
}

/** What may be meant in another way than it is read: whoever imports decides. */
function doubtsAbout(cells: Partial<Record<keyof CatalogRow, string>>, item: Fields): string[] {
  const { domain = '', price = '', modality } = cells;
  return [
    !/^(|lab|laboratory|imaging)$/i.test(domain) &&
      `“${domain}” is not a known domain: taken as a laboratory test`,
    item.domain !== 'imaging' && modality && `A laboratory test with the modality ${modality}`,
    /^\d{1,3}[.,]\d{3}$/.test(price) && `The price ${price} is read as ${String(item.price)}`,
  ].filter(text => typeof text === 'string' && text !== '') as string[];
}

/** Tests that are here under another standard code than the file gives them. */
export function changedCodes({ items, lines }: CatalogSheet, known: readonly CatalogItem[]) {
  const codes = new Map(known.map(({ localCode, standardCode }) => [localCode, standardCode]));
  return items.flatMap(({ localCode, name, standardCode }) => {
    const before = codes.get(localCode);
    if (!before || !standardCode || before === standardCode) return [];
    const text = `Its standard code ${before} becomes ${standardCode}, to be reviewed`;
    return [{ line: lines.get(localCode) ?? 0, name, text }];
  });
}

/** The rows of a provider's price list. Those without a code and a name of their own are left out. */
export function parseCatalogCsv(rows: readonly Readonly<Record<string, string>>[]): CatalogSheet {
  const lines = new Map<unknown, number>();
  const sheet: CatalogSheet = { items: [], remarks: [], lines };
  for (const [index, row] of rows.entries()) {
    const item: Record<string, unknown> = {};
    const cells: Partial<Record<keyof CatalogRow, string>> = {};
    for (const [heading, cell] of Object.entries(row)) {
      const field = fieldOf(heading);
      const text = cell.trim();
      if (!field || !text) continue;
      cells[field] = text;
      item[field] = READERS[field]?.(text) ?? (READERS[field] ? undefined : text);
    }
    const line = index + 2;
    const name = typeof item.name === 'string' ? item.name : undefined;
    if (!item.localCode || !name) {
      sheet.remarks.push({ line, name, text: 'Needs a local code and a name', wrong: true });
      continue;
    }
    if (cells.price && item.price === undefined)
      sheet.remarks.push({ line, name, text: 'The price is not a number and was left out' });
    for (const text of doubtsAbout(cells, item)) sheet.remarks.push({ line, name, text });
    const former = lines.get(item.localCode);
    if (former) {
      const text = `The code ${cells.localCode} stands in line ${former} too: this line takes its place`;
      sheet.remarks.push({ line, name, text });
    }
    lines.set(item.localCode, line);
    sheet.items.push(item as CatalogRow);
  }
  return sheet;
}

export const NO_VALID_ROWS = 'No valid rows found. Need at least a header row with "localCode" and "name".';

export interface TestDraft {
  localCode: string;
  name: string;
  domain: string;
  standardSystem: string;
  standardCode: string;
  price: number | '';
  specimenType: string;
  modality: string;
  aoeRequired: boolean;
}

export const NEW_CATALOG_TEST_DEFAULTS: TestDraft = {
  localCode: '',
  name: '',
  domain: 'lab',
  standardSystem: 'LOINC',
  standardCode: '',
  price: '',
  specimenType: '',
  modality: '',
  aoeRequired: false,
};

export function testToSend(draft: TestDraft): CatalogRow {
  const { domain, price, aoeRequired } = draft;
  const [standardCode, specimenType, modality] = [draft.standardCode, draft.specimenType, draft.modality].map(
    text => text.trim(),
  );
  return {
    localCode: draft.localCode.trim(),
    name: draft.name.trim(),
    domain,
    ...(standardCode && { standardCode, standardSystem: draft.standardSystem }),
    ...(price !== '' && { price }),
    ...(domain === 'lab' && specimenType && { specimenType }),
    ...(domain === 'imaging' && modality && { modality }),
    aoeRequired,
  };
}

export const draftOf = (item: CatalogItem): TestDraft => ({
  localCode: item.localCode ?? '',
  name: item.name ?? '',
  domain: item.domain ?? 'lab',
  standardSystem: item.standardSystem ?? (item.domain === 'imaging' ? 'DICOM' : 'LOINC'),
  standardCode: item.standardCode ?? '',
  price: asNumber(item.price) ?? '',
  specimenType: item.specimenType ?? '',
  modality: item.modality ?? '',
  aoeRequired: item.aoeRequired ?? false,
});

/** A mapping as it is sent; the name only when somebody has changed it. What was emptied is taken back. */
export function mappingToSend(draft: TestDraft, item: CatalogItem) {
  const name = draft.name.trim();
  const before = draftOf(item);
  const told = (field: 'price' | 'specimenType' | 'modality', value: string | number) =>
    value === '' ? before[field] !== '' && { [field]: null } : { [field]: value };
  const { domain, standardSystem, price, aoeRequired } = draft;
  return {
    ...(name !== item.name && { name }),
    domain,
    standardSystem,
    standardCode: draft.standardCode.trim(),
    ...told('price', price),
    ...told('specimenType', draft.specimenType.trim()),
    ...told('modality', draft.modality.trim()),
    aoeRequired,
  };
}
