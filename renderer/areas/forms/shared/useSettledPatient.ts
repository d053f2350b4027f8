import { useEffect, useState } from 'react';
import { askPerson } from '#ui/dialogs/usePrompt';

const discard = () =>
  askPerson({
    title: 'Discard your changes?',
    message: 'What you entered for the patient before has not been saved.',
    confirmLabel: 'Discard',
    cancelLabel: 'Keep editing',
    danger: true,
  });

/**
 * Whose form is shown. Where the place around it moves on to another patient while something is unsaved, the person is
 * asked first; until then the form stays with the patient for whom it was typed. Another stay of the same patient, or
 * one that is known only now, waits until nothing is unsaved.
 */
export function useSettledPatient<Whose extends { patientId: string; admissionId?: string }>(
  wanted: Whose,
  unsaved: boolean,
): Whose {
  const [settled, setSettled] = useState(wanted);
  const [given, setGiven] = useState('');
  const { patientId } = wanted;
  const isOther = settled.patientId !== patientId;
  const mustAsk = isOther && unsaved && given !== patientId;
  useEffect(() => {
    if (mustAsk) void discard().then(isGiven => isGiven && setGiven(patientId));
  }, [mustAsk, patientId]);
  const isOtherStay = !isOther && settled.admissionId !== wanted.admissionId;
  if (mustAsk || (isOtherStay && unsaved)) return settled;
  if (isOther || isOtherStay) setSettled(wanted);
  return wanted;
}
