/*
 * Shows one transfer in full in a read-only dialog, as a list of labelled facts. Most values come
 * from viewTransfer, while condition, priority and department are read straight from the request's
 * own metadata. Closing is the one thing it can do, through the dialog itself or the button at its
 * foot.
 */
import { Button } from '@mantine/core';
import { formatDateTime12h } from '#core/display/dates';
import { withDoctorTitle } from '#core/display/names';
import { asText, isRecord } from '#core/kit/answers';
import { inWords } from '#core/kit/words';
import { Dialog } from '#ui/dialogs/Dialog';
import { FactList } from '#ui/page/FactList';
import type { InpatientTransfer, Ward } from '../services/bedManagementService';
import { AboutPatient } from '../shared/AboutPatient';
import { isAdmissionRequest, isDirect, originText, viewTransfer } from './transferRules';

interface TransferDetailsProps {
  transfer: InpatientTransfer;
  wards: readonly Ward[];
  onClose: () => void;
}

/** Everything that was said with a wish for a bed. */
export function TransferDetails({ transfer, wards, onClose }: TransferDetailsProps) {
  const view = viewTransfer(transfer, wards);
  // The metadata may be missing or of another shape; an empty object lets the reads of condition,
  // priority and department below go through without a check at each.
  const meta = isRecord(transfer.requestMeta) ? transfer.requestMeta : {};
  // Ward "North" with bed "4" becomes "North · Bed 4" once joined; without a bed the ward stands
  // alone.
  const place = ({ ward, bed }: { ward: string; bed: string }) => [ward, bed && `Bed ${bed}`].filter(Boolean);
  // Spread over the name from the view, so a name in this record wins. The transfer's patientId is
  // written last and replaces whatever _id the record has.
  const patient = isRecord(transfer.patient) ? transfer.patient : {};
  return (
    <Dialog
      title={
        <AboutPatient
          title={isAdmissionRequest(transfer) ? 'Admission request' : 'Transfer'}
          patient={{ name: view.patientName, ...patient, _id: transfer.patientId }}
        />
      }
      onClose={onClose}
      foot={
        <Button variant="default" onClick={onClose}>
          Close
        </Button>
      }
    >
      <FactList
        facts={[
          ['From', originText(transfer, view)],
          ['To', place(view.to).join(' · ')],
          ['Asked', formatDateTime12h(view.at)],
          ['By', isDirect(transfer) ? view.doctor : withDoctorTitle(view.doctor)],
          ['Condition', inWords(meta.condition)],
          ['Priority', inWords(meta.priority)],
          ['Department', asText(meta.department)],
          ['State', inWords(transfer.status)],
          ['Reason', view.reason, true],
          ['The bed needs', view.requirements.join(', '), true],
          ['Notes', view.notes, true],
        ]}
      />
    </Dialog>
  );
}
