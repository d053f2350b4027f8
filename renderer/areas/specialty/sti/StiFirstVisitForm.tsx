import { Button, Group, Text } from '@mantine/core';
import { type ReactNode, useState } from 'react';
import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import type { FormAnswers } from '#areas/forms/services/formDefinition';
import { RecordForm } from '#areas/forms/shared/RecordForm';
import { patientService } from '#areas/patients/services/patientService';
import { useWholePatient } from '#areas/patients/shared/useWholePatient';
import { AddVitalsModal } from '#areas/patients/shared/vitals/AddVitalsModal';
import { latestVitals } from '#areas/patients/shared/vitals/latestVitals';
import { VitalChipLine } from '#areas/patients/shared/vitals/VitalsChips';
import { snapshotOf, vitalTilesOf } from '#areas/patients/shared/vitals/vitalSeverity';
import { CreateReferralButton } from '#areas/referrals/shared/CreateReferralButton';
import { inside } from '#core/kit/answers';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { mayLeave } from '#ui/dialogs/unsaved';
import { FactList } from '#ui/page/FactList';
import { Steps } from '#ui/page/Steps';
import { saying } from '../services/clinicAnswers';
import { STI_REFERRAL_PRESETS } from '../shared/stiClinic';
import {
  EDUCATION_FORM,
  examAnswers,
  examForm,
  examWith,
  historyForm,
  registrationForm,
  STI_VISIT_STEPS,
  type StiVisitStep,
  TREATMENT_FORM,
} from './firstVisitForms';
import { StiClinicianBooking } from './StiClinicianBooking';
import { StiLabsStep } from './StiLabsStep';
import { SignOff } from './StiSignOff';
import { SyndromesField } from './StiSyndromes';
import { StiTesting } from './StiTesting';
import { episodeNow, isLocked, StiVisitContext, type StiVisitProps, visitNow } from './stiContext';
import { diagnosesOf, entriesOf, hctText, type SyndromeEntries, syndromeLabel } from './stiWords';

const INPUTS = { syndromes: SyndromesField };

/** Where a visit goes on: at a result that waits for somebody, else at the first step that nobody has begun. */
function firstStep(props: StiVisitProps): StiVisitStep {
  const { labs, signedAt, diagnoses } = props.visit;
  if (labs.some(({ needsReview }) => needsReview)) return 'labs';
  // Who is treated is not sent back to what was left out.
  if (signedAt || diagnoses.length > 0) return 'sign';
  return STI_VISIT_STEPS.find(({ key }) => !isDone(key, props))?.key ?? 'sign';
}

/** The first visit as the clinic holds it, in eight steps; each is saved by itself. */
export function StiFirstVisitForm(props: StiVisitProps) {
  const { client, episode, visit } = props;
  const { departmentId, enrolmentId, catalogue, writes } = client;
  const [step, setStep] = useState(() => firstStep(props));
  const locked = isLocked(props);
  const go = async (next: string) => {
    if (next !== step && (await mayLeave())) setStep(next as StiVisitStep);
  };
  const at = STI_VISIT_STEPS.findIndex(({ key }) => key === step);
  const goOn = () => setStep(STI_VISIT_STEPS[at + 1]?.key ?? step);
  const saveVisit = async (body: object) => {
    const answer = await saying(
      departmentWorkspaceService.updateStiVisit(departmentId, enrolmentId, visit._id, body),
    );
    writes.after().onDone(answer);
    void reloadAll(writes);
    return answer;
  };
  const common = {
    done: 'Saved',
    inputs: INPUTS,
    readOnly: locked,
    submitLabel: 'Save and go on',
    onSaved: goOn,
  };
  const answersNow = async (): Promise<FormAnswers> => (await visitNow(props)).answers;
  const { exam, sex } = { exam: visit.anogenitalExam, sex: episode.sexRecorded };
  const treatmentOf = ({ answers, diagnoses }: typeof visit): FormAnswers => ({
    ...answers,
    syndromes: entriesOf(diagnoses),
  });
  const content: Record<StiVisitStep, ReactNode> = {
    registration: (
      <RecordForm
        {...common}
        definition={registrationForm(catalogue)}
        record={episode.answers}
        read={async () => (await episodeNow(props)).answers}
        onSave={async changes => {
          const answer = await saying(
            departmentWorkspaceService.updateStiEpisode(departmentId, enrolmentId, episode._id, changes),
          );
          writes.after().onDone(answer);
          void reloadAll(writes);
        }}
      />
    ),
    education: (
      <>
        <StiTesting {...props} />
        <RecordForm
          {...common}
          definition={EDUCATION_FORM}
          record={visit.answers}
          read={answersNow}
          onSave={fields => saveVisit({ fields })}
        />
      </>
    ),
    vitals: <Vitals {...props} onNext={goOn} />,
    history: (
      <>
        <RecordForm
          {...common}
          definition={historyForm(sex)}
          record={visit.answers}
          read={answersNow}
          onSave={fields => saveVisit({ fields })}
        />
        {visit.answers.gbvOutcome !== undefined &&
          !['', 'none', null].includes(visit.answers.gbvOutcome as string) && (
            <Group mt="sm">
              <CreateReferralButton
                patient={{ id: client.record.patientId, name: client.name }}
                preset={{
                  ...STI_REFERRAL_PRESETS.familySupport,
                  fromDepartmentId: departmentId,
                  isConfidential: true,
                }}
                label="Refer to Family Support"
                disabled={!client.canEdit}
              />
            </Group>
          )}
      </>
    ),
    exam: (
      <RecordForm
        {...common}
        definition={examForm(sex)}
        record={examAnswers(exam)}
        read={async () => examAnswers((await visitNow(props)).anogenitalExam)}
        onSave={async changes =>
          saveVisit({ fields: { anogenitalExam: examWith((await visitNow(props)).anogenitalExam, changes) } })
        }
      />
    ),
    labs: <StiLabsStep {...props} />,
    treatment: (
      <>
        <RecordForm
          {...common}
          submitLabel="Save treatment"
          onSaved={undefined}
          definition={TREATMENT_FORM}
          record={treatmentOf(visit)}
          read={async () => treatmentOf(await visitNow(props))}
          onSave={({ syndromes, ...fields }) =>
            saveVisit({
              fields,
              ...(syndromes !== undefined && {
                diagnoses: diagnosesOf(inside(syndromes) as unknown as SyndromeEntries),
              }),
            })
          }
        />
        <StiClinicianBooking {...props} />
      </>
    ),
    sign: (
      <SignOff {...props} signLabel="Sign visit">
        <FactList
          facts={[
            [
              'Syndromes',
              visit.diagnoses.map(each => syndromeLabel(catalogue, each.syndrome)).join(', ') || 'None yet',
            ],
            ['Tests', visit.labs.length > 0 ? `${visit.labs.length}, ${visit.labsPending} pending` : 'None'],
            ['HIV testing', hctText(visit.hct)],
          ]}
        />
      </SignOff>
    ),
  };
  return (
    <StiVisitContext value={props}>
      <Steps
        at={step}
        onAt={next => void go(next)}
        steps={STI_VISIT_STEPS.map(({ key, label }) => ({
          id: key,
          label,
          content: content[key],
          done: isDone(key, props),
        }))}
      />
    </StiVisitContext>
  );
}

const reloadAll = (writes: StiVisitProps['client']['writes']) =>
  Promise.all([writes.after().reload ?? []].flat().map(each => each.reload()));

const holds = (answers: FormAnswers, codes: readonly { code: string }[]) =>
  codes.some(({ code }) => answers[code] !== undefined && answers[code] !== null && answers[code] !== '');

function isDone(step: StiVisitStep, { episode, visit }: StiVisitProps): boolean {
  switch (step) {
    case 'registration':
      return Boolean(episode.sexRecorded && episode.reasonForVisit);
    case 'education':
      return holds(visit.answers, EDUCATION_FORM.fields);
    case 'vitals':
      return !['registered', 'education'].includes(visit.stage);
    case 'history':
      return holds(visit.answers, historyForm(episode.sexRecorded).fields);
    case 'exam':
      return Object.keys(visit.anogenitalExam).length > 0;
    case 'labs':
      return visit.labsNotDone || visit.labs.length > 0;
    case 'treatment':
      return visit.diagnoses.length > 0;
    case 'sign':
      return visit.signedAt !== '';
  }
}

function Vitals({ client, onNext, ...visit }: StiVisitProps & { onNext: () => void }) {
  const [isOpen, setIsOpen] = useState(false);
  const { patientId } = client.record;
  const patient = useWholePatient({ _id: patientId, name: client.name });
  const vitals = useLoaded({
    choice: [patientId],
    load: async signal => latestVitals(await patientService.getLatestVitals(patientId, signal)),
    changes: ['patient-vitals', 'patients'],
  });
  const locked = isLocked({ client, ...visit });
  return (
    <>
      <Text size="sm" c="dimmed" mb="sm">
        What is measured here are vital signs of the patient: wards and other clinics see them too.
      </Text>
      <Loaded from={vitals} failed="The vital signs could not be loaded.">
        {found => {
          const tiles = vitalTilesOf(snapshotOf(found), patient).filter(({ shown }) => shown !== undefined);
          return tiles.length > 0 ? (
            <p>
              <VitalChipLine of={tiles} />
            </p>
          ) : (
            <Text size="sm">No vital signs recorded yet.</Text>
          );
        }}
      </Loaded>
      <Group gap="xs" mt="md">
        {!locked && <Button onClick={() => setIsOpen(true)}>Record vital signs</Button>}
        <Button variant="default" onClick={onNext}>
          Next
        </Button>
      </Group>
      {isOpen && (
        <AddVitalsModal
          patient={patient}
          onClose={() => setIsOpen(false)}
          onSaved={() => {
            void vitals.reload();
            void reloadAll(client.writes);
          }}
        />
      )}
    </>
  );
}
