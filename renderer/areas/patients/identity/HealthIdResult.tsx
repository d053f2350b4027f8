/*
 * Shows whose card was scanned and offers one next step. If the caller supplies onUse, that takes
 * precedence; otherwise a patient registered at this facility can be opened, and one from
 * elsewhere is added first and then opened. Adding is asynchronous, so the component tracks
 * whether it is still mounted before it moves the user on to the record.
 */
import { Alert, Button, Group, Text } from '@mantine/core';
import { useEffect, useRef } from 'react';
import { apiErrorMessage } from '#core/kit/errors';
import { getFacilityId } from '#core/session/sessionStore';
import { useAction } from '#ui/data/useAction';
import { Toast } from '#ui/feedback/Toast';
import { type Fact, FactList } from '#ui/page/FactList';
import type { Patient } from '../services/patient';
import { patientService } from '../services/patientService';
import { PatientPicture } from '../shared/PatientPicture';
import { capitalized, cardDate, isRegisteredAt } from './healthIdRules';

/**
 * The few fields handed on when a record is opened, in place of the whole Patient.
 */
export interface ScannedPatient {
  id: string;
  name: string;
  veltoId?: string;
}

interface HealthIdResultProps {
  card: Patient;
  onOpenPatient: (patient: ScannedPatient) => void;
  /** Offered in place of opening the record. */
  onUse?: () => void;
  /**
   * Called after a successful add, before the record opens, and also if this view has been closed
   * by then.
   */
  onAddedToFacility?: () => void;
  onScanAnother: () => void;
}

/** Whose card it is, and the way to their record. */
export function HealthIdResult(props: HealthIdResultProps) {
  const { card, onOpenPatient, onUse, onAddedToFacility, onScanAnother } = props;
  const facilityId = getFacilityId();
  // Decides both the notice and the button below: open at once, or add first.
  const isHere = isRegisteredAt(card, facilityId);
  const { name } = card;
  // The patient's `mrn` is passed on as `veltoId`.
  const open = () => onOpenPatient({ id: card._id, name, veltoId: card.mrn });
  // Whoever closed the scanner meanwhile may be with another patient by now.
  const isShown = useRef(true);
  useEffect(() => {
    // Set again on mount because React's strict mode in development runs the cleanup once and then
    // the effect again, with the ref kept. The initial value alone would then stay false.
    isShown.current = true;
    return () => {
      isShown.current = false;
    };
  }, []);
  const add = useAction(async () => {
    try {
      await patientService.addToFacility(card._id, facilityId ?? '');
    } catch (error) {
      Toast.error(apiErrorMessage(error, 'Could not add the patient to this hospital.'));
      // Leaves before the success toast and the callback, so a patient who was not added is not
      // opened and the button can be tried again.
      return;
    }
    Toast.success(`${name} added to this hospital.`);
    onAddedToFacility?.();
    // The patient has been added either way; only the jump to the record depends on this view
    // still being there.
    if (isShown.current) open();
  });
  // Missing values get a dash, so each row is present for every card.
  const facts: Fact[] = [
    ['MRN', card.mrn || '--'],
    ['DOB', card.dateOfBirth ? cardDate(card.dateOfBirth) : '--'],
    ['Gender', capitalized(card.gender) || '--'],
    ['Registered at', card.facilities.join(', ') || '—'],
  ];
  return (
    <>
      <Group wrap="nowrap" mb="md">
        <PatientPicture name={name || '?'} photo={card.profilePhoto} size={56} />
        <div>
          <Text fw={600} fz="lg">
            {name || 'Unknown patient'}
          </Text>
          <Text size="sm" c="dimmed">
            {card.nhid || card.mrn}
          </Text>
        </div>
      </Group>
      <FactList facts={facts} />

      <Alert color={isHere ? 'good' : 'warning'}>
        {isHere ? 'Already registered at this hospital.' : 'Not yet registered at this hospital.'}
      </Alert>
      <div className="dialog-foot">
        <Button variant="default" onClick={onScanAnother} disabled={add.busy}>
          Scan another
        </Button>
        {onUse ? (
          <Button onClick={onUse}>Use this patient</Button>
        ) : isHere ? (
          <Button onClick={open}>Open profile</Button>
        ) : (
          <Button onClick={() => add.run()} disabled={add.busy}>
            {add.busy ? 'Adding…' : 'Add to this hospital & open'}
          </Button>
        )}
      </div>
    </>
  );
}
