import type { ReactNode } from 'react';

export interface VaccinePlanPanelProps {
  patientId: string;
  childName?: string;
  childMrn?: string;
  /** After every change of the plan or its doses. */
  onChanged?: () => void;
  /** Buttons of the screen around it; they come first. */
  extraActions?: ReactNode;
  /** Each new number, other than 0, asks for the dialog in which doses are given. */
  giveSignal?: number;
  onGiveHandled?: () => void;
}

/** One child's vaccine plan. */
export function VaccinePlanPanel(_: VaccinePlanPanelProps) {
  return null;
}
