import { Button } from '@mantine/core';
import { usePatientAllergies } from '#areas/patients/services/usePatientAllergies';
import type { Fields } from '#core/kit/answers';
import { Dialog } from '#ui/dialogs/Dialog';
import { PatientTitle } from '#ui/people/PatientBar';
import { countText } from '../services/countedUnits';
import {
  outstandingOf,
  type PharmacyPrescriptionRow,
  type PrescriptionLine,
} from '../services/prescriptionRows';
import { quantityOf, shortLines, type TypedQuantities } from './queueRules';

interface DispenseQuestionProps {
  row: PharmacyPrescriptionRow;
  lines: readonly PrescriptionLine[];
  typed: TypedQuantities;
  onDispense: (skipOwing: boolean) => void;
  onClose: () => void;
}

/** What is about to leave the pharmacy, and what of it stays owing. */
export function DispenseQuestion({ row, lines, typed, onDispense, onClose }: DispenseQuestionProps) {
  const patient: Fields = { ...row.person, _id: row.patientId };
  const { allergies } = usePatientAllergies(patient);
  const short = shortLines(lines, typed);
  const owing = short.reduce((sum, line) => sum + line.owing, 0);
  const title = short.length > 0 ? 'Dispense less than prescribed?' : `Dispense ${row.rxId}?`;
  return (
    <Dialog
      title={<PatientTitle title={title} patient={patient} allergies={allergies} />}
      size={620}
      onClose={onClose}
      foot={
        <>
          <Button variant="default" mr="auto" onClick={onClose} data-autofocus>
            Go back
          </Button>
          {short.length > 0 && (
            <Button variant="default" onClick={() => onDispense(true)}>
              Dispense without an owing
            </Button>
          )}
          <Button onClick={() => onDispense(false)}>
            {owing > 0 ? `Dispense, ${owing} owing` : 'Dispense'}
          </Button>
        </>
      }
    >
      <table className="dq-short">
        <thead>
          <tr>
            <th>Medicine</th>
            <th>Prescribed</th>
            <th>Now</th>
            {short.length > 0 && <th>Owing</th>}
          </tr>
        </thead>
        <tbody>
          {lines.map(line => {
            const left = short.find(each => each.line === line)?.owing;
            return (
              <tr key={line.orderId}>
                <td>
                  <b>{line.name}</b>
                </td>
                <td>{outstandingOf(line)?.toLocaleString('en') ?? '—'}</td>
                <td>{countText(quantityOf(line, typed) ?? 0, line.unit)}</td>
                {short.length > 0 && <td>{left ? <b>{left}</b> : '—'}</td>}
              </tr>
            );
          })}
        </tbody>
      </table>
    </Dialog>
  );
}

DispenseQuestion.isNeeded = (lines: readonly PrescriptionLine[], typed: TypedQuantities): boolean =>
  shortLines(lines, typed).length > 0;
