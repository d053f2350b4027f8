import { useRef } from 'react';
import { usePatientAllergies } from '#areas/patients/services/usePatientAllergies';
import { warningInWords } from '#core/clinical/patientWarnings';
import { idOf } from '#core/kit/answers';
import { useLoaded } from '#ui/data/useLoaded';
import { usePrompt } from '#ui/dialogs/usePrompt';
import type { FoundPatient } from '#ui/inputs/PatientSearch';
import { patientName } from '#ui/people/patientFacts';
import type { PrescribingWarning } from '../services/medicationOrdersService';
import { askServer, withKnownAllergy } from '../services/medicineChecks';
import { useDosedPatient } from '../services/useDosedPatient';
import { lineConcerns } from '../shared/useCheckedMedicines';
import type { SaleLine } from './saleRules';

interface Checked {
  warnings: PrescribingWarning[];
  /** False where the server could not say all that speaks against them. */
  isChecked: boolean;
}

/** By medicine: the cart may have changed since it was asked about. */
type Answers = ReadonlyMap<string, PrescribingWarning[] | undefined>;
const keyOf = ({ medicineId, description }: SaleLine) => `${medicineId} ${description}`;

const medicineOf = ({ description, medicineId }: SaleLine) => ({ drug: description, medicineId });
const orderedOf = ({ description: medicationName, medicineId }: SaleLine) => ({ medicationName, medicineId });
const textOf = ({ message = '', advice = '' }: PrescribingWarning) =>
  warningInWords(`${message} ${advice}`.trim());

/** What speaks against selling somebody what lies in their cart: nobody else looks at it before they take it. */
export function useSaleWarnings(patient: FoundPatient | null, lines: readonly SaleLine[]) {
  const patientId = idOf(patient);
  const { allergies, onRetry } = usePatientAllergies(patient);
  const dosed = useDosedPatient(patientId);
  const prompt = usePrompt();
  const agreed = useRef(new Map<string, string>());

  const check = async (signal: AbortSignal): Promise<Answers> => {
    const asked = lines.map(async (line, at) => {
      // Each pair is looked at once.
      const beside = lines.slice(0, at).map(medicineOf);
      const found = await askServer(patientId, medicineOf(line), beside, signal).catch(() => undefined);
      return [keyOf(line), found] as const;
    });
    return new Map(await Promise.all(asked));
  };
  /** What has no answer now keeps the one before: a warning that was seen is asked about. */
  const together = (found: Answers, before?: Answers): Checked => {
    const answerTo = (line: SaleLine) => found.get(keyOf(line)) ?? before?.get(keyOf(line));
    return {
      warnings: lines.flatMap(line => [
        ...lineConcerns(orderedOf(line), dosed, { withoutDose: true }),
        ...withKnownAllergy(medicineOf(line), allergies, answerTo(line) ?? []),
      ]),
      isChecked: lines.every(line => answerTo(line) !== undefined),
    };
  };
  const checked = useLoaded({
    choice: [patientId],
    view: [lines.map(({ medicineId, description }) => `${medicineId} ${description}`).join('|')],
    when: patientId !== '' && lines.length > 0,
    load: check,
    changes: ['allergies', 'patients', 'medications'],
  });

  return {
    allergies,
    onRetry,
    ...together(checked.data ?? new Map()),
    checking: checked.loading,
    checkAgain: checked.reload,
    /** Asks once about what is dangerous. The answer says why it is sold all the same, where somebody had to say so. */
    mayBeSold: async (): Promise<string> => {
      const { warnings } = together(await check(new AbortController().signal), checked.data);
      const dangers = warnings.filter(({ severity }) => severity === 'critical').map(textOf);
      const about = dangers.join('\n');
      if (dangers.length === 0) return '';
      const reason =
        agreed.current.get(about) ??
        (await prompt.ask({
          title: `Sell it to ${patientName(patient ?? {})} anyway?`,
          message: (
            <ul className="sale-dangers">
              {dangers.map(text => (
                <li key={text}>{text}</li>
              ))}
            </ul>
          ),
          label: 'Why it is sold anyway',
          confirmLabel: 'Sell it anyway',
          cancelLabel: 'Do not sell',
          danger: true,
        }));
      if (!reason) throw new Error('Nothing was sold. Take out what the patient must not have.');
      agreed.current.set(about, reason);
      return reason;
    },
  };
}
