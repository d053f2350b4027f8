import type { ComponentType } from 'react';
import type { AllergyState } from '#core/clinical/allergyState';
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

let editor: AllergyEditor | undefined;

/** An area brings the dialog in which allergies are written; every patient's bar then opens it. */
export function provideAllergyEditor(provided: AllergyEditor): void {
  editor = provided;
}

/** Nothing where nobody may write them, or where a part of them is missing: it would be taken for removed. */
export const allergyEditorFor = (state: AllergyState): AllergyEditor['Dialog'] | undefined => {
  const isWhole = ['notAsked', 'none'].includes(state.kind) || (state.kind === 'named' && !state.isPartial);
  return isWhole && editor?.isAllowed() ? editor.Dialog : undefined;
};
