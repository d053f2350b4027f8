/*
 * Shows a button that opens the referral composer for a patient the caller already has, and
 * reports the new referral with its id. The composer is mounted only while open, so closing it
 * drops its state and the next opening starts afresh. Until its code has arrived, a loading text
 * stands beside the button.
 */
import { Button, Group, Text } from '@mantine/core';
import { useState } from 'react';
import { idOf } from '#core/kit/answers';
import { Awaited, screen } from '#ui/shell/screen';
import type { ReferralStartPreset, ReferredPatient } from '../composer/ReferralComposer';
import type { Referral } from '../services/referral';

export type { ReferralStartPreset } from '../composer/ReferralComposer';

/**
 * Loads the composer on demand. The imports above take only its types, which vanish in the build;
 * importing a value from there would pull the composer in with each button.
 */
const Composer = screen(async () => (await import('../composer/ReferralComposer')).ReferralComposer);

interface CreateReferralButtonProps {
  patient: ReferredPatient;
  preset?: ReferralStartPreset;
  label: string;
  onCreated?: (referralId: string, referral: Referral) => void;
  disabled?: boolean;
}

/** Opens a new referral for a known patient. */
export function CreateReferralButton(props: CreateReferralButtonProps) {
  const { patient, preset, label, onCreated, disabled } = props;
  const [isOpen, setIsOpen] = useState(false);
  const { name, mrn } = patient;
  return (
    <Group gap="xs" display="inline-flex">
      <Button variant="default" disabled={disabled} onClick={() => setIsOpen(true)}>
        {label}
      </Button>
      {isOpen && (
        <Awaited
          fallback={
            <Text size="sm" c="dimmed" role="status">
              Loading…
            </Text>
          }
        >
          <Composer
            patient={{ id: idOf(patient), name, mrn }}
            preset={preset}
            onClose={() => setIsOpen(false)}
            onReferralCreated={referral => onCreated?.(idOf(referral), referral)}
          />
        </Awaited>
      )}
    </Group>
  );
}
