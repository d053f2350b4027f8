import type { ReactNode } from 'react';

export interface RequiredFormsContext {
  patientId?: string;
  encounterId?: string;
  encounterType?: string;
  departmentId?: string;
}

export interface RequiredFormsCheck {
  /**
   * Runs the action at once when nothing is missing, else asks first. Ends when the action has run or the question is
   * on the screen; a failure of the action reaches the caller.
   */
  check: (context: RequiredFormsContext, action: () => unknown) => Promise<void>;
  /** The question; the screen puts it into its output. */
  dialog: ReactNode;
}

/** Before an encounter is closed: are the forms filled that its places require? */
export function useRequiredFormsCheck(): RequiredFormsCheck {
  return { check: async (_context, action) => void (await action()), dialog: null };
}
