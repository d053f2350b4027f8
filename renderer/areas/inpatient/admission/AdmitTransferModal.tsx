import { useState } from 'react';
import type { AdmissionOutcome, AdmitTransferModalProps } from '../shared/admissionTypes';
import { AdmissionCareSetupDialog } from './AdmissionCareSetupDialog';
import { AdmissionForm } from './AdmissionForm';
import { needsBed } from './admissionRules';

/**
 * Brings somebody into a ward, to another bed, or to the emergency department. After an admission it goes on
 * to setting up the care, so leave it mounted until it closes.
 */
export function AdmitTransferModal(props: AdmitTransferModalProps) {
  const { onDone, onClose } = props;
  const [admitted, setAdmitted] = useState<AdmissionOutcome>();
  if (admitted) return <AdmissionCareSetupDialog {...admitted} onClose={onClose} />;
  return (
    <AdmissionForm
      {...props}
      onDone={outcome => {
        onDone?.(outcome);
        const { transferType } = outcome;
        if (needsBed(transferType) && transferType !== 'ipd-transfer') setAdmitted(outcome);
        else onClose();
      }}
    />
  );
}
