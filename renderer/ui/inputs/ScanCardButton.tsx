import { ActionIcon, Tooltip } from '@mantine/core';
import { IconQrcode } from '@tabler/icons-react';
import { type ComponentType, useState } from 'react';
import { provided } from '../data/provided';
import type { PatientLike } from '../people/patientFacts';

export interface ScannedCard extends PatientLike {
  _id: string;
}

interface CardScannerProps {
  onUse: (patient: ScannedCard) => void;
  onClose: () => void;
}

const scanner = provided<ComponentType<CardScannerProps>>();

/** The patients' subsystem reads cards; without it there is no button. */
export const provideCardScanner = scanner.provide;

interface ScanCardButtonProps {
  onUse: (patient: ScannedCard) => void;
  disabled?: boolean;
}

/** Beside every field that looks for a patient: finds them by their health card. */
export function ScanCardButton({ onUse, disabled }: ScanCardButtonProps) {
  const Scanner = scanner.useProvided();
  const [isOpen, setOpen] = useState(false);
  if (!Scanner) return null;
  return (
    <>
      <Tooltip label="Scan a health card">
        <ActionIcon aria-label="Scan a health card" disabled={disabled} onClick={() => setOpen(true)}>
          <IconQrcode size={18} />
        </ActionIcon>
      </Tooltip>
      {isOpen && <Scanner onUse={onUse} onClose={() => setOpen(false)} />}
    </>
  );
}
