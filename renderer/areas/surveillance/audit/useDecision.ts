import { useEffect, useRef, useState } from 'react';
import { statusOf } from '#core/http/ApiError';
import { apiErrorMessage } from '#core/kit/errors';
import { decidePair, type PairDecision } from '../services/decidePair';
import type { PatientIdentityPair } from '../services/patientIdentityPair';

interface DecisionOptions {
  /** How long "✓ Resolved" is seen before the dialog closes. */
  pause: number;
  failed: string;
  onClose: () => void;
  onResolve?: () => void;
}

/** Writes a decision into the queue of the patient index, says how it went, and closes the dialog. */
export function useDecision(
  pair: PatientIdentityPair,
  { pause, failed, onClose, onResolve }: DecisionOptions,
) {
  const [running, setRunning] = useState<string>();
  const [message, setMessage] = useState('');
  const isUnderWay = useRef(false);
  const leave = useRef<() => void>(undefined);
  useEffect(() => () => leave.current?.(), []);

  const decide = async (name: string, body: PairDecision) => {
    // State arrives with the next paint: a double click is faster.
    if (isUnderWay.current) return;
    isUnderWay.current = true;
    setRunning(name);
    setMessage('');
    try {
      await decidePair(pair, body);
      setMessage('✓ Resolved');
      // Whoever closes it before the pause is over has decided all the same.
      const timer = setTimeout(onClose, pause);
      leave.current = () => {
        clearTimeout(timer);
        onResolve?.();
      };
    } catch (error) {
      isUnderWay.current = false;
      setMessage(apiErrorMessage(error, failed));
      // Somebody else was faster: the list behind the dialog is old.
      if (statusOf(error) === 409) leave.current = onResolve;
    }
    setRunning(undefined);
  };
  return { decide, running, message, isDone: message.startsWith('✓') };
}
