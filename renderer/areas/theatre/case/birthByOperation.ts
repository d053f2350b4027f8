import { isBirthManagementEnabled } from '#core/session/sessionStore';
import type { TheatreBooking } from '../services/theatreBooking';

const OBSTETRIC_PROCEDURE_WORDS = [
  'caesarean',
  'c-section',
  'c section',
  'cesarean',
  'delivery',
  'obstetric',
];

/** Whether a baby is born in an operation, and this hospital registers births. */
export const bringsBirth = ({
  procedureNameSnapshot,
}: Pick<TheatreBooking, 'procedureNameSnapshot'>): boolean =>
  isBirthManagementEnabled() &&
  OBSTETRIC_PROCEDURE_WORDS.some(word => procedureNameSnapshot.toLowerCase().includes(word));
