import { type CatalogTest, labCatalogService } from '#areas/laboratory/services/labCatalogService';
import { getAuthToken } from '#core/http/request';
import { asText, firstOf } from '#core/kit/answers';
import { setLisTokenProvider } from '#core/lab/lisClient';
import { getDefaultLaboratoryId } from '#core/session/defaultLaboratory';

/** A test of the laboratory's catalogue. */
export interface LabChoice {
  code: string;
  name: string;
}

const choiceOf = ({ labTest = {}, ...test }: CatalogTest): LabChoice => ({
  code: asText(firstOf(labTest.testCode, test.testCode, test.code)),
  name: asText(firstOf(labTest.testName, test.testName, test.name)),
});

const SIZE = 100;
const MOST_PAGES = 50;

/** What the facility's laboratory offers. It fails where the catalogue can't be had: that is not "none of them". */
export async function loadLabChoices(): Promise<LabChoice[]> {
  setLisTokenProvider(getAuthToken);
  const laboratoryId = await getDefaultLaboratoryId();
  const found = new Map<string, LabChoice>();
  for (let page = 1; page <= MOST_PAGES; page += 1) {
    const { rows, total } = await labCatalogService.getTests({
      limit: SIZE,
      laboratoryId,
      page,
      _noMerge: true,
    });
    const before = found.size;
    for (const choice of rows.map(choiceOf)) if (choice.code) found.set(choice.code, choice);
    const isLast = rows.length < SIZE || page * SIZE >= (total ?? Number.POSITIVE_INFINITY);
    if (isLast || found.size === before) break;
  }
  return [...found.values()];
}

/** The clinic's tests of people who live with HIV, as laboratories code them. */
export const HIV_LAB_CODES: Readonly<Record<string, string>> = {
  viral_load: 'HIV_VL',
  cd4: 'CD4',
  crag: 'CRAG',
  tb_lam: 'TB_LAM',
  genexpert: 'GENEXPERT',
};

/** Laboratories with codes of their own are found by the names of their tests. */
const HIV_LAB_NAMES: Readonly<Record<string, RegExp>> = {
  viral_load: /viral\s*load|\bhiv[- ]?1?\s*rna\b|\bvl\b/i,
  cd4: /\bcd4\b/i,
  crag: /\bcrag\b|cryptococc/i,
  tb_lam: /\blam\b|lipoarabinomannan/i,
  genexpert: /gene\s*xpert|\bxpert\b|mtb\s*\/\s*rif/i,
};

/** The laboratory's tests that can serve for one of the clinic's, the best first. */
export function matchHivLabTests(key: string, catalogue: readonly LabChoice[]): LabChoice[] {
  const score = ({ code, name }: LabChoice) =>
    code.toUpperCase() === HIV_LAB_CODES[key] ? 3 : HIV_LAB_NAMES[key]?.test(name) ? 1 : 0;
  return catalogue
    .map(test => ({ test, score: score(test) }))
    .filter(each => each.score > 0)
    .sort((a, b) => b.score - a.score)
    .map(({ test }) => test);
}
