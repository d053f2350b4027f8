import { asText, entriesIn, type Fields, isRecord, recordsIn } from '#core/kit/answers';
import { inSentence, inWords, plainText } from '#core/kit/words';

const distinct = (texts: readonly string[]): string[] => [
  ...new Set(texts.map(text => text.trim()).filter(Boolean)),
];

/** "Fever, pain: since three days": what was ticked, and what the doctor wrote beside it. */
export function complaintInWords({ chiefComplaints }: Fields): string {
  const complaints = recordsIn(chiefComplaints);
  const written = distinct(complaints.map(({ description }) => asText(description))).join(', ');
  const kinds = distinct(complaints.map(({ category }) => asText(category).toLowerCase()))
    .filter(kind => kind !== 'other')
    .map(inWords)
    .filter(kind => !plainText(written).includes(kind.toLowerCase()));
  const ticked = kinds.map((kind, at) => (at === 0 ? kind : inSentence(kind))).join(', ');
  return [ticked, written].filter(Boolean).join(': ');
}

/** Each diagnosis of a consultation. One that is only suspected says so wherever it is read. */
export const diagnosesInWords = (diagnoses: unknown): string[] =>
  distinct(
    entriesIn(diagnoses).map(each => {
      if (!isRecord(each)) return asText(each);
      const name = asText(each.diagnosisText) || asText(each.name);
      return name && plainText(each.diagnosisType) === 'working' ? `${name} (suspected)` : name;
    }),
  );

/** What a doctor has found out and written down at a visit, besides its notes. */
export function courseOfConsultation(visit: Fields): [label: string, text: string][] {
  const symptoms = recordsIn(visit.symptoms).map(({ symptomName }) => asText(symptomName));
  const note = asText(visit.diagnosisNote).trim();
  // Where nothing was picked, the doctor's words are the diagnosis.
  const isSaid = diagnosesInWords(visit.diagnoses).includes(note);
  return [
    ['Symptoms', distinct(symptoms).join(', ')],
    ['On the diagnosis', isSaid ? '' : note],
  ];
}
