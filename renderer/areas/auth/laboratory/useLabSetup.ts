import { useRef, useState } from 'react';
import type { Fields } from '#core/kit/answers';
import type { LabUser } from './labContext';
import type { LabEquipmentSelection } from './labMenu';
import { labSetupErrorText } from './labSetupRules';
import { type LabWizardData, runLabSetup } from './runLabSetup';

interface LabSetupEnds {
  signedIn: (user: LabUser) => void;
  /** The laboratory is there, but its administrator has to sign in themselves. */
  signInNeeded: (loginHint: string) => void;
}

const nothing: LabWizardData = { facilityInfo: {} };

/** What the set-up of a laboratory has gathered, and the run that ends it. */
export function useLabSetup({ signedIn, signInNeeded }: LabSetupEnds) {
  const [data, setData] = useState<LabWizardData>(nothing);
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState('');
  const [missing, setMissing] = useState<string[]>([]);
  // The run signs out and in again, which must not look like an ended session.
  const running = useRef(false);

  const reset = () => {
    setData(nothing);
    setError('');
  };
  const keepEquipment = (equipment: LabEquipmentSelection) => setData(before => ({ ...before, equipment }));

  const run = async (equipment: LabEquipmentSelection) => {
    if (running.current) return;
    running.current = true;
    keepEquipment(equipment);
    setBusy(true);
    setError('');
    try {
      const result = await runLabSetup({ ...data, equipment }, equipment);
      // With it goes the administrator's password.
      reset();
      setMissing(result.missing);
      if (result.user) signedIn(result.user);
      else signInNeeded(result.loginHint);
    } catch (caught) {
      setError(labSetupErrorText(caught));
    } finally {
      running.current = false;
      setBusy(false);
    }
  };

  return {
    data,
    busy,
    error,
    missing,
    isRunning: () => running.current,
    reset,
    keepInfo: (values: Fields) =>
      setData(before => ({ ...before, facilityInfo: { ...before.facilityInfo, ...values } })),
    keepEquipment,
    run,
  };
}

export type LabSetup = ReturnType<typeof useLabSetup>;
