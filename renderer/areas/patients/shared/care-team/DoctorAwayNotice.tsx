import { Alert, type MantineSpacing } from '@mantine/core';
import { doctorAvailabilityMessage } from '#areas/frontdesk/services/doctorAway';
import { useDoctorDay } from '#areas/frontdesk/services/useDoctorDay';
import { today } from '#core/kit/dates';

interface DoctorAwayNoticeProps {
  /** The doctor's user; empty for none. */
  providerId: string;
  doctorName?: string;
  /** Today where there is none. */
  date?: string;
  /** Where the form around it leaves no room. */
  mt?: MantineSpacing;
}

/** Says that nobody will see the patient on that day. It may be booked all the same: a doctor can have come in. */
export function DoctorAwayNotice({ providerId, doctorName, date, mt }: DoctorAwayNoticeProps) {
  const asked = date || today();
  const { day } = useDoctorDay(providerId, asked);
  const away = doctorAvailabilityMessage(day, doctorName, asked);
  return (
    away && (
      <Alert color="warning" role="status" mt={mt}>
        {away}
      </Alert>
    )
  );
}
