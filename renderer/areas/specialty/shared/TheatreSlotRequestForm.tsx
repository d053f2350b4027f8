import type { ReactNode } from 'react';
import type { TheatreSlotRequest } from './theatreSlot';

export interface TheatreSlotRequestFormProps {
  /** Names procedure, side and patient. */
  title?: string;
  hint?: ReactNode;
  /** The caller is sending it. */
  busy?: boolean;
  defaultDurationMinutes?: number;
  submitLabel?: string;
  onSubmit: (request: TheatreSlotRequest) => void;
  onCancel: () => void;
}

export function TheatreSlotRequestForm(_: TheatreSlotRequestFormProps): ReactNode {
  return null;
}
