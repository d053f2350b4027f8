import { asText, type Fields, isRecord, listOf } from '#core/kit/answers';
import { CATALOGUE, type DiagnosisOption } from './diagnosisOption';

type Coded = Partial<Pick<DiagnosisOption, 'icdCode' | 'codeSetKey' | 'secondaryCode'>>;

/** What a saved diagnosis says of its code list, beside its code. The catalogue is no list of the facility. */
export function diagnosisCodeFields(option: Coded | null | undefined): {
  codeSetKey?: string;
  secondaryCode?: string;
} {
  if (!option?.icdCode || !option.codeSetKey || option.codeSetKey === CATALOGUE) return {};
  const { codeSetKey, secondaryCode } = option;
  return { codeSetKey, ...(secondaryCode && { secondaryCode }) };
}

/** The same as fields of a record: "final" gives `finalDiagnosisCode` and `finalDiagnosisCodeSet`. */
export const prefixedDiagnosisCodeFields = (prefix: string, option: Coded | null | undefined): Fields =>
  option?.icdCode
    ? {
        [`${prefix}DiagnosisCode`]: option.icdCode,
        ...(option.codeSetKey && { [`${prefix}DiagnosisCodeSet`]: option.codeSetKey }),
      }
    : {};

export interface DiagnosisCodeGroup {
  setKey: string;
  /** "J45.9 + B95" */
  text: string;
  needsReview: boolean;
}

/** The codes of one diagnosis, list by list; the one that somebody chose comes first. */
export function groupDiagnosisCodes(codes: readonly Fields[]): DiagnosisCodeGroup[] {
  const groups = new Map<string, Fields[]>();
  for (const code of codes) {
    const key = asText(code.codeSetKey);
    if (key && code.code) groups.set(key, [...(groups.get(key) ?? []), code]);
  }
  const isChosen = (key: string) => groups.get(key)!.some(({ source }) => source === 'selected');
  return [...groups.keys()]
    .sort((a, b) => Number(isChosen(b)) - Number(isChosen(a)) || a.localeCompare(b))
    .map(setKey => {
      const all = groups.get(setKey)!;
      const ordered = [
        ...all.filter(({ role }) => role !== 'secondary'),
        ...all.filter(({ role }) => role === 'secondary'),
      ];
      return {
        setKey,
        text: ordered.map(({ code }) => asText(code)).join(' + '),
        needsReview: all.some(each => Boolean(each.needsReview)),
      };
    });
}

/** Whether the facility codes diagnoses with lists of its own. */
export const hasExternalCodeSets = (settings: unknown): boolean =>
  listOf<Fields>(isRecord(settings) ? settings.sets : undefined).some(
    set => set.isEnabled === true && set.showInPicker === true && set.codeSetKey !== CATALOGUE,
  );
