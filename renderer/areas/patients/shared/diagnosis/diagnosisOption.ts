import { asText, type Fields, firstOf } from '#core/kit/answers';

/** One code of a diagnosis in one code list. */
export interface DiagnosisCode {
  code?: string | null;
  display?: string | null;
  codeSetKey?: string | null;
  setName?: string | null;
  diagnosisId?: string | null;
  /** As it stands in the printed list, where that differs. */
  printedCode?: string | null;
  secondaryCode?: string | null;
  secondaryRule?: string | null;
}

/** A diagnosis that a search found, with its codes in the lists that have it. */
export interface DiagnosisHit {
  display?: string;
  codes?: DiagnosisCode[];
}

/** A diagnosis as people pick it. */
export interface DiagnosisOption {
  id: string;
  label: string;
  code: string;
  icdCode: string | null;
  codeSetKey: string | null;
  /** Belongs to the first: a diagnosis that is coded by two codes together. */
  secondaryCode: string | null;
  setName: string | null;
  printedCode: string | null;
  otherCodes: { setName: string; code: string }[];
}

/** The general diagnosis list, whose codes are those of ICD-10. */
export const CATALOGUE = 'VELTO_CATALOGUE';

const keyForm = (text: string) => text.toLowerCase().replace(/\s+/g, '_');

/**
 * Records keep ICD-10, by which returns count, alerts are raised and medicines are suggested; the server leads from there to
 * the codes of a country's list. Only a diagnosis that has none is kept by the code of its list.
 */
export function toDiagnosisOption(hit: DiagnosisHit): DiagnosisOption {
  const codes = hit.codes ?? [];
  const first = codes.find(({ code, codeSetKey }) => code && codeSetKey === CATALOGUE) ?? codes[0] ?? {};
  const others = codes.filter(each => each !== first);
  const icdCode = first.code || null;
  const label = (hit.display || first.display || '').trim();
  const alwaysPaired = !first.secondaryRule || first.secondaryRule === 'always';
  return {
    id: first.diagnosisId || `cs:${first.codeSetKey || 'text'}:${icdCode ?? label.toLowerCase()}`,
    label,
    code: first.diagnosisId || icdCode || keyForm(label),
    icdCode,
    codeSetKey: (icdCode && first.codeSetKey) || null,
    secondaryCode: (icdCode && alwaysPaired && first.secondaryCode) || null,
    setName: first.setName || null,
    printedCode: first.printedCode || icdCode,
    otherCodes: others
      .filter(each => each.code)
      .map(each => ({ setName: each.setName ?? '', code: each.printedCode || each.code || '' })),
  };
}

/** For fields that hold ICD-10 and no list beside it. */
export const icd10CodeOf = (option: DiagnosisOption | null): string =>
  option?.codeSetKey && option.codeSetKey !== CATALOGUE ? '' : (option?.icdCode ?? '');

/** "J45.9 · ICD-10 · also 493.90 (ICD-9)"; empty for a diagnosis without a code. */
export function formatDiagnosisCodes(option: DiagnosisOption | null | undefined): string {
  if (!option?.icdCode) return '';
  const main = [option.printedCode || option.icdCode, option.secondaryCode].filter(Boolean).join(' + ');
  const others = option.otherCodes.map(({ code, setName }) => (setName ? `${code} (${setName})` : code));
  return [main, option.setName, others.length > 0 && `also ${others.join(', ')}`].filter(Boolean).join(' · ');
}

/** An entry of the general catalogue, which knows one code at most. */
export function catalogueHit(entry: Fields): DiagnosisHit {
  const display = asText(firstOf(entry.name, entry.label, entry.diagnosisName, entry.display)).trim();
  const code = asText(firstOf(entry.icdCode, entry.code));
  const diagnosisId = asText(firstOf(entry.id, entry._id)) || null;
  return { display, codes: [{ code, display, diagnosisId }] };
}
