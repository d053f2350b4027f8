/*
 * Leads from finding the mother to registering each baby of her delivery, or opens one existing
 * registration for a change. Until a mother is known, only the search is shown; after that one
 * component holds the state of the whole delivery and hands the form a new starting point for each
 * baby. A registered baby comes back through a callback that either shows what became of its birth
 * doses or goes straight on to the next baby, and the dialog closes after the last one. A change
 * to an existing registration does not take that path: it reports and closes.
 */
import { Button } from '@mantine/core';
import { useState } from 'react';
import { usePatientAllergies } from '#areas/patients/services/usePatientAllergies';
import { usePatientRecord } from '#areas/patients/services/usePatientRecord';
import { useWholePatient } from '#areas/patients/shared/useWholePatient';
import { type Fields, idOf } from '#core/kit/answers';
import { BegunForms } from '#ui/dialogs/BegunForms';
import { Dialog } from '#ui/dialogs/Dialog';
import { keptTyping } from '#ui/dialogs/keptTyping';
import { Toast } from '#ui/feedback/Toast';
import { PatientSearch } from '#ui/inputs/PatientSearch';
import { PatientTitle } from '#ui/people/PatientBar';
import { patientName } from '#ui/people/patientFacts';
import { newDeliveryGroup } from '../../services/birthRules';
import { outcomeNeedsShowing } from '../../services/birthVaccinations';
import type { BirthRegistrationDialogProps } from '../birthDesks';
import { BabyForm } from './BabyForm';
import { BirthDoseOutcomePanel } from './BirthDoseOutcomePanel';
import { BEGUN_BIRTH, type BegunBirth, placeOfBegun } from './begunBirth';
import { createBirthFormDefaults, formOfBirth, nextBaby, whyNoMother } from './birthForm';
import { findMothers } from './findMothers';
import type { RegisteredBaby } from './registerBirth';

/** The next baby is being entered by then: what somebody has to do waits until they have seen it. */
const UNTIL_READ = 0;

/** Registers the babies of a delivery one after the other, or changes a registration. */
export function BirthDialog(props: BirthRegistrationDialogProps) {
  const { birth, onClose } = props;
  // A mother who is handed in goes before the one named in the registration, who starts as no more
  // than an id and a name. The initialiser runs once, so a later change of the prop does not
  // replace the mother being worked on.
  const [mother, setMother] = useState<Fields | undefined>(
    () => props.mother ?? (birth ? { _id: birth.motherId, name: birth.motherName } : undefined),
  );
  // The hooks in Babies need the mother's id, so it is mounted only once there is one.
  if (!mother) return <WhoGaveBirth onFound={setMother} onClose={onClose} />;
  return <Babies {...props} mother={mother} />;
}

function WhoGaveBirth({ onFound, onClose }: { onFound: (mother: Fields) => void; onClose: () => void }) {
  const [problem, setProblem] = useState<string>();
  return (
    <Dialog
      title="Register a birth"
      onClose={onClose}
      foot={leave => (
        <Button variant="default" onClick={leave}>
          Cancel
        </Button>
      )}
    >
      <BegunForms<BegunBirth>
        kind={BEGUN_BIRTH}
        doing={begun => `registering a birth to ${patientName(begun.mother)}`}
        onGoOn={({ typed }) => onFound(typed.mother)}
      />
      <PatientSearch
        label="Who gave birth?"
        description="The baby is registered with the mother’s record. Look for her by name, number or phone."
        autoFocus
        value={null}
        error={problem}
        onChange={patient => {
          if (!patient) return;
          // A scanned card may be anybody's.
          const why = whyNoMother(patient);
          // Set on success too: that clears the message about the patient picked before.
          setProblem(why);
          if (!why) onFound(patient as Fields);
        }}
        search={findMothers}
      />
    </Dialog>
  );
}

function Babies(props: BirthRegistrationDialogProps & { mother: Fields }) {
  const { desk, birth, mother, onSaved, onSetupWard, onClose } = props;
  // Read once, by the mother's id, so what is kept while this dialog is open does not come in
  // under the form. A change to an existing registration takes up no kept typing.
  const [begun] = useState(() => (birth ? undefined : keptTyping<BegunBirth>(placeOfBegun(idOf(mother)))));
  const operation = props.operation ?? begun?.operation;
  const whole = useWholePatient(mother);
  const { allergies } = usePatientAllergies(mother);
  // Until the record has loaded the last birth is an empty string, which stands for none known.
  const { lastBirthAt = '', lastBirthIsOnOrBefore } = usePatientRecord(idOf(mother)).data ?? {};
  // The function itself is passed, so React calls it once and the babies of this delivery share
  // one group. Once a baby is registered, the group it came back with is used instead.
  const [groupId] = useState(newDeliveryGroup);
  // Its length is also the form's key: each baby added remounts the form, so nothing typed for one
  // baby stays for the next. While it is empty, kept typing is offered and the order can still be
  // changed.
  const [babies, setBabies] = useState<readonly RegisteredBaby[]>([]);
  const [begin, setBegin] = useState(() => (birth ? formOfBirth(birth) : createBirthFormDefaults()));
  const [order, setOrder] = useState(birth?.orderInSet ?? begun?.order ?? 1);
  const [told, setTold] = useState<RegisteredBaby>();

  const goOn = ({ form }: RegisteredBaby) => {
    setTold(undefined);
    // The order decides, not the number registered here: when the second of twins is taken up
    // again, the list is empty but the order is 2, and 2 >= 2 closes after that one baby. A
    // missing number of babies counts as one.
    if (order >= (form.babies ?? 1)) return onClose();
    setBegin(nextBaby(form));
    setOrder(order + 1);
  };
  const registered = (baby: RegisteredBaby) => {
    setBabies([...babies, baby]);
    // Called for each baby and before any panel, so the caller knows of the birth even while the
    // doses are still being read.
    onSaved?.();
    if (baby.waits && baby.form.admitToNicu)
      Toast.warning(
        'The newborn unit does not know of this baby yet, and its cot is not taken: call the unit. Both follow once there is a connection.',
        UNTIL_READ,
      );
    // The order stays at this baby until the panel is done; only then does goOn move it.
    if (outcomeNeedsShowing(baby.doses)) setTold(baby);
    else goOn(baby);
  };
  if (told?.doses) return <BirthDoseOutcomePanel outcome={told.doses} onDone={() => goOn(told)} />;
  return (
    <BabyForm
      key={babies.length}
      desk={desk}
      birth={birth}
      operation={operation}
      begin={begin}
      begun={babies.length === 0 ? begun?.form : undefined}
      order={order}
      babies={babies}
      onSetupWard={onSetupWard}
      onClose={onClose}
      groupId={babies.at(-1)?.groupId ?? groupId}
      title={
        <PatientTitle
          title={birth ? 'Change this registration' : 'Register a birth to this mother'}
          patient={whole}
          allergies={allergies}
        />
      }
      mother={{
        id: idOf(mother),
        bloodGroup: whole.bloodGroup,
        name: whole.name || birth?.motherName || '',
        lastName: whole.lastName,
        pregnancy: whole.pregnancy,
        dateOfBirth: whole.dateOfBirth,
        deceasedDate: whole.deceasedDate,
        lastBirthAt,
        lastBirthIsOnOrBefore,
      }}
      onOrder={babies.length === 0 && !birth ? setOrder : undefined}
      onRegistered={registered}
      onChanged={bloodGroup => {
        onSaved?.(bloodGroup);
        onClose();
      }}
    />
  );
}
