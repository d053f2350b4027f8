import { Button, Select, SimpleGrid, Text, TextInput } from '@mantine/core';
import { type ReactNode, useRef, useState } from 'react';
import { ActionError } from '../data/ActionError';
import { Dialog } from '../dialogs/Dialog';
import { PasswordInput } from '../inputs/PasswordInput';
import { type WitnessVerification, witnessOf, witnessProblem } from './witness';

interface WitnessDialogProps {
  /** Asks the server. It must never be queued or cached: the password goes with it. */
  verify: (email: string, password: string) => Promise<unknown>;
  /** Given once; send the token with the one write that was witnessed, and keep it nowhere. */
  onVerified: (witness: WitnessVerification) => void;
  onCancel: () => void;
  title?: string;
  /** What is witnessed: "Destroy 3 ampoules of morphine 10 mg". */
  action?: ReactNode;
  reason?: ReactNode;
  confirmLabel?: string;
}

/** A second person signs in to confirm what the first one does. Works with a connection only. */
function WitnessDialog(props: WitnessDialogProps) {
  const { verify, onVerified, onCancel, title = 'Witness required', action } = props;
  const { confirmLabel = 'Confirm as witness' } = props;
  const [login, setLogin] = useState('');
  const [password, setPassword] = useState('');
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState('');
  const email = login.trim();
  const isComplete = email !== '' && password !== '';

  const confirm = async () => {
    if (!isComplete || busy) return;
    setBusy(true);
    setError('');
    try {
      const witness = witnessOf(await verify(email, password), email);
      setPassword('');
      // Stays busy until whoever opened it closes it: a second press must not witness twice.
      onVerified(witness);
    } catch (failure) {
      setError(witnessProblem(failure));
      setBusy(false);
    }
  };

  return (
    <Dialog
      title={title}
      size={460}
      onClose={onCancel}
      onSubmit={confirm}
      busy={busy}
      foot={
        <>
          <Button variant="default" onClick={onCancel} disabled={busy}>
            Cancel
          </Button>
          <Button type="submit" disabled={!isComplete || busy}>
            {busy ? 'Verifying…' : confirmLabel}
          </Button>
        </>
      }
    >
      {action && (
        <Text fw={600} mb={4}>
          {action}
        </Text>
      )}
      <Text size="sm" mb="md">
        {props.reason ?? 'A second authorised user must confirm this action. Ask them to sign in below.'}
      </Text>
      <ActionError of={{ error, clearError: () => setError('') }} />
      <TextInput
        label="Witness email or username"
        autoComplete="off"
        value={login}
        onChange={event => setLogin(event.target.value)}
        disabled={busy}
        mb="sm"
        data-autofocus
      />
      <PasswordInput
        label="Witness password"
        what="witness password"
        autoComplete="new-password"
        value={password}
        onChange={event => setPassword(event.target.value)}
        disabled={busy}
      />
      <Text size="xs" c="dimmed" mt="sm">
        The witness is recorded against this action in the audit trail.
      </Text>
    </Dialog>
  );
}

interface Asked extends Pick<WitnessDialogProps, 'title' | 'action' | 'reason' | 'confirmLabel'> {
  answer: (witness: WitnessVerification | undefined) => void;
}

/**
 * Asks for a witness in the middle of a save, so that the token never becomes state:
 *
 *     const witness = useWitness(pharmacyService.witnessVerify);
 *     const second = await witness.ask({ action: 'Write off 3 ampoules of morphine' });
 *     if (second) await createWriteOff({ ...body, witnessToken: second.witnessToken });
 *     …
 *     {witness.dialog}
 */
export function useWitness(verify: WitnessDialogProps['verify']) {
  const [asked, setAsked] = useState<Asked>();
  const open = useRef<Asked>(undefined);
  const settle = (witness?: WitnessVerification) => {
    open.current?.answer(witness);
    open.current = undefined;
    setAsked(undefined);
  };
  const ask = (words: Omit<Asked, 'answer'> = {}) =>
    new Promise<WitnessVerification | undefined>(answer => {
      open.current?.answer(undefined);
      open.current = { ...words, answer };
      setAsked(open.current);
    });
  const dialog = asked && (
    <WitnessDialog
      verify={verify}
      title={asked.title}
      action={asked.action}
      reason={asked.reason}
      confirmLabel={asked.confirmLabel}
      onVerified={settle}
      onCancel={() => settle()}
    />
  );
  return { ask, dialog };
}

export interface CoSigner {
  id: string;
  pin: string;
}

interface CoSignFieldsProps {
  /** "Second nurse" */
  label: string;
  /** Everybody who may sign, without the person who is signed in. */
  people: readonly { id: string; name: string }[];
  value: CoSigner;
  onChange: (value: CoSigner) => void;
  disabled?: boolean;
}

export const NO_CO_SIGNER: CoSigner = { id: '', pin: '' };

/** Inside a form: a colleague who stands beside the first one signs with their PIN. */
export const CoSignFields = ({ label, people, value, onChange, disabled }: CoSignFieldsProps) => (
  <SimpleGrid cols={2} spacing="sm">
    <Select
      label={label}
      data={people.map(person => ({ value: person.id, label: person.name }))}
      value={value.id || null}
      // A PIN belongs to its person.
      onChange={id => onChange({ id: id ?? '', pin: '' })}
      searchable
      disabled={disabled}
      nothingFoundMessage="Nobody found"
    />
    <PasswordInput
      label={`PIN of the ${label.toLowerCase()}`}
      what="PIN"
      inputMode="numeric"
      autoComplete="new-password"
      value={value.pin}
      onChange={event => onChange({ ...value, pin: event.target.value })}
      disabled={disabled || !value.id}
    />
  </SimpleGrid>
);
