/*
 * Puts the body maps panel into a modal window, for screens that cannot hold it themselves. The
 * panel reports when an editor opens or closes, and that state arms a guard which every way of
 * closing passes through. If the caller gives no date of birth, the patient record is loaded first
 * and the panel waits for it.
 */
import { Modal } from '@mantine/core';
import { useState } from 'react';
import { asText, recordOf } from '#core/kit/answers';
import type { DateValue } from '#core/kit/dates';
import { useLoaded } from '#ui/data/useLoaded';
import { keptInside } from '#ui/dialogs/ModalFrame';
import { useUnsaved } from '#ui/dialogs/unsaved';
import { useLayer } from '#ui/dialogs/useLayer';
import type { BodyMapKind } from '../services/bodyMap';
import { patientService } from '../services/patientService';
import { BodyMapsPanel } from './BodyMapsPanel';
import type { MapEncounter } from './bodyMapDraft';

export interface BodyMapDialogProps {
  patientId?: string | null;
  patientName?: string;
  encounter?: MapEncounter | null;
  /** Read from the record when left out. */
  dateOfBirth?: DateValue;
  /** The kind of map to start with. */
  initialKind?: BodyMapKind | null;
  onClose: () => void;
}

/** The body maps over a screen that has no room for them. */
export function BodyMapDialog(props: BodyMapDialogProps) {
  const { patientId, patientName, encounter, dateOfBirth, initialKind, onClose } = props;
  const [isEditing, setEditing] = useState(false);
  // Armed while an editor is open. Closing has to go through leave, never straight to onClose, or
  // entries in the editor could be lost without a question.
  const guard = useUnsaved(isEditing);
  const leave = () => guard.leave(onClose);
  // Gets the same leave as the modal's close button. Mantine's own closing by Escape and by
  // outside click is switched off below, so they cannot bypass this.
  const layer = useLayer(leave);
  // Skipped when a date of birth was passed or there is no patient. A failed load becomes an empty
  // record, so the panel still opens.
  const record = useLoaded({
    choice: [patientId],
    when: !dateOfBirth && Boolean(patientId),
    // Without a date of birth the editors ask for the age.
    load: async signal => recordOf(await patientService.getById(patientId!, signal).catch(() => ({}))) ?? {},
  });
  // The caller's value wins over the record's.
  const born = dateOfBirth || asText(record.data?.dateOfBirth);
  return (
    <Modal
      opened
      title={patientName ? `Body map — ${patientName}` : 'Body map'}
      size={1240}
      onClose={leave}
      closeOnEscape={false}
      closeOnClickOutside={false}
      closeButtonProps={{ 'aria-label': 'Close' }}
      {...layer}
      {...keptInside}
    >
      {record.loading ? (
        <p className="bm-hint">Loading…</p>
      ) : (
        <BodyMapsPanel
          patientId={patientId}
          currentEncounter={encounter}
          dateOfBirth={born}
          initialEditKind={initialKind}
          onEditing={setEditing}
        />
      )}
    </Modal>
  );
}
