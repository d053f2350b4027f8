import type { CatalogItem } from '#areas/laboratory/services/externalDiagnosticsService';
import { patientOf } from '#areas/patients/services/patient';
import type { Fields } from '#core/kit/answers';
import type { OrderPatient, VisitLink } from '../../shared/orderTypes';

/** What a provider asked and was told, by its questions: they are outside text, so no plain record holds them. */
export type Answers = ReadonlyMap<string, string>;

export interface ChosenItem {
  item: CatalogItem;
  answers: Answers;
}

/** A provider that asks nothing in particular still gets a word on the case. */
const FREE_ANSWER = 'answer';
export const questionsFor = ({ aoeRequired, aoeQuestions }: CatalogItem): { key: string; text: string }[] => {
  if (!aoeRequired) return [];
  if (!aoeQuestions?.length) return [{ key: FREE_ANSWER, text: 'Clinical info (fasting / LMP / history)…' }];
  return aoeQuestions.map(text => ({ key: text, text }));
};

function answersOf({ item, answers }: ChosenItem): Fields | undefined {
  const given = questionsFor(item)
    .map(({ key }) => [key, (answers.get(key) ?? '').trim()] as const)
    .filter(([, text]) => text !== '');
  return given.length > 0 ? Object.fromEntries(given) : undefined;
}

/** What a provider asked and nobody answered: the sample may be of no use without it. */
export const unanswered = (chosen: readonly ChosenItem[]): string[] =>
  chosen.flatMap(({ item, answers }) =>
    questionsFor(item)
      .filter(({ key }) => !answers.get(key)?.trim())
      .map(({ text }) => `${item.name}, not answered: ${text.replace(/…$/, '')}.`),
  );

interface Ordered {
  providerId: string;
  priority: string;
  notes: string;
  chosen: readonly ChosenItem[];
}

/** What the server will say of an order: until then people read it on this device, and order nothing twice. */
export const orderAsShown = (providerName: string | undefined, chosen: readonly ChosenItem[]): Fields => ({
  providerName,
  status: 'ordered',
  items: chosen.map(each => ({ ...each.item, status: 'ordered', aoeAnswers: answersOf(each) })),
});

export function toDiagnosticsOrder(
  { providerId, priority, notes, chosen }: Ordered,
  patient: OrderPatient,
  visit?: VisitLink,
): Fields {
  const { _id, veltoId, name } = patientOf(patient);
  return {
    target: 'external',
    providerId,
    patientId: _id || veltoId,
    patientName: name || 'Patient',
    priority,
    ...(notes.trim() && { notes: notes.trim() }),
    consentConfirmed: true,
    items: chosen.map(each => {
      const aoeAnswers = answersOf(each);
      return { catalogItemId: each.item.id, ...(aoeAnswers && { aoeAnswers }) };
    }),
    ...(visit && { encounterId: visit.encounterId }),
  };
}
