import type { ComponentType } from 'react';
import { type AllergyState, mayBeMissing } from '#core/clinical/allergyState';
import { provided } from '../data/provided';
import type { IdentifiedPatient } from './patientIdentity';

export interface AllergyEditorProps {
  patient: IdentifiedPatient;
  /** What is known while it is opened. */
  allergies: AllergyState;
  onClose: () => void;
}

interface AllergyEditor {
  Dialog: ComponentType<AllergyEditorProps>;
  /** Whether whoever is signed in may write them. */
  isAllowed: () => boolean;
}

const editor = provided<AllergyEditor>();

/** An area brings the dialog in which allergies are written; every patient's bar then opens it. */
export const provideAllergyEditor = editor.provide;

/** Nothing where nobody may write them, or where a part of them is missing: it would be taken for removed. */
export function useAllergyEditor(state: AllergyState): AllergyEditor['Dialog'] | undefined {
  const known = editor.useProvided();
  const isWhole = state.kind !== 'loading' && !mayBeMissing(state);
  return isWhole && known?.isAllowed() ? known.Dialog : undefined;
}
