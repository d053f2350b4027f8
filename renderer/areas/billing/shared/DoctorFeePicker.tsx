/*
 * Lets a screen pick a doctor or explicitly nobody. `findDoctors` puts the entry `NOBODY` before
 * the doctors found; the picker draws that entry with its own text and reports it as null, so
 * callers never handle the placeholder.
 */
import { Text } from '@mantine/core';
import { formatMoney } from '#core/display/money';
import { RecordSearch, type RecordSearchProps } from '#ui/inputs/RecordSearch';
import { type BillingDoctorEntry, listBillingDoctors } from '../services/billingDoctors';
import './billing-options.css';

type Props = Partial<Omit<RecordSearchProps<BillingDoctorEntry>, 'value' | 'onChange'>> &
  Pick<RecordSearchProps<BillingDoctorEntry>, 'value' | 'onChange'> & {
    /** What choosing nobody means. */
    nobody?: string;
  };

/**
 * Recognised by identity, not by its id: a copy of it would be drawn and reported as a doctor.
 */
const NOBODY: BillingDoctorEntry = { id: 'none', userId: '', name: '', specialization: '', role: '' };

const findDoctors = async (text: string, signal: AbortSignal) => [
  NOBODY,
  ...(await listBillingDoctors({ search: text, limit: 20 }, signal)),
];

export function ConsultationFee({ fee }: { fee: number | undefined }) {
  // Only a missing fee counts as not fixed; a fee of 0 is shown as money.
  return fee === undefined ? (
    <Text size="xs" c="yellow.8">
      Fee not fixed
    </Text>
  ) : (
    <Text size="sm">{formatMoney(fee)}</Text>
  );
}

/** Chooses a doctor, with what a consultation costs; "no specific doctor" is a choice too. */
export function DoctorFeePicker({ onChange, nobody = '— No specific doctor —', ...props }: Props) {
  // The caller's props are spread last and so replace the defaults above them, `search` and
  // `drawItem` included. `onChange` is taken out beforehand, which keeps the translation to null
  // in place.
  return (
    <RecordSearch
      what="doctors"
      placeholder="Search doctor by name…"
      search={findDoctors}
      atOnce
      none="No doctors found"
      itemKey={doctor => doctor.id}
      itemName={doctor => doctor.name}
      drawItem={doctor =>
        doctor === NOBODY ? (
          <Text size="sm" c="dimmed">
            {nobody}
          </Text>
        ) : (
          <div>
            <div className="bl-option">
              <Text size="sm">{doctor.name}</Text>
              <ConsultationFee fee={doctor.consultationFee} />
            </div>
            <Text size="xs" c="dimmed" tt="capitalize">
              {doctor.specialization}
            </Text>
          </div>
        )
      }
      onChange={doctor => onChange(doctor === NOBODY ? null : doctor)}
      {...props}
    />
  );
}
