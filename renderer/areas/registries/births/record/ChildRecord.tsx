import { ActionIcon, Alert, Button } from '@mantine/core';
import { IconAlertOctagon, IconArrowLeft } from '@tabler/icons-react';
import { useState } from 'react';
import type { NicuAdmission } from '#areas/inpatient/services/nicuAdmission';
import { findActiveNicuAdmissionForBirth } from '#areas/inpatient/services/nicuRules';
import { NicuCotMapDialog } from '#areas/inpatient/shared/newborn';
import { awaited, usePatientAllergies } from '#areas/patients/services/usePatientAllergies';
import { isPatientDeceased } from '#areas/patients/shared/patientState';
import { useWholePatient } from '#areas/patients/shared/useWholePatient';
import { nameWithMark } from '#core/display/babies';
import { formatHeight, formatWeight } from '#core/display/measures';
import { asText } from '#core/kit/answers';
import { type DateValue, formatDay } from '#core/kit/dates';
import { ActionErrors } from '#ui/data/ActionError';
import { Below } from '#ui/data/Below';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { PageHeader } from '#ui/page/PageHeader';
import { ViewTabs } from '#ui/page/ViewTabs';
import { PatientBar } from '#ui/people/PatientBar';
import { PrintableDocumentDialog } from '#ui/print/PrintableDocumentDialog';
import type { Birth } from '../../services/birth';
import { useBirthRights } from '../../services/birthRights';
import { type LatestMeasure, latestHeightWeight } from '../../services/childMeasurements';
import { loadSevereReactions, type SevereReaction } from '../../services/immunizationReactions';
import { registryService } from '../../services/registryService';
import { useImmunizationVisible } from '../../services/vaccinationRights';
import { VaccinePlanPanel } from '../../shared/VaccinePlanPanel';
import type { BirthDesk } from '../birthDesks';
import { newbornState } from '../newborns/newbornRules';
import { BirthView } from './BirthView';
import { type BirthPaper, birthCertificate, vaccinationCard } from './birthPapers';
import { GrowthView, useGrowth } from './GrowthView';
import { VitalsView } from './VitalsView';

/** Whom a list has opened: the registration, where it knows that, and the child's own record. */
export interface OpenedChild {
  patientId: string;
  name: string;
  birth?: Birth;
  birthId?: string;
  /** What the list was about; else the vaccines. */
  part?: Part;
}

interface ChildRecordProps {
  desk: BirthDesk;
  child: OpenedChild;
  /** Who lies in the newborn unit now. */
  stays: readonly NicuAdmission[];
  onBack: () => void;
}

type Part = 'vaccines' | 'growth' | 'vitals' | 'birth';

const isLocal = (id: string) => id.startsWith('local_');

/** The registration of a child; only one that names this very child, whatever else a search finds. */
async function findBirth(
  { birth, birthId, patientId }: OpenedChild,
  signal?: AbortSignal,
): Promise<Birth | undefined> {
  // One that waits here is known to nobody else.
  if (birth && isLocal(birth._id)) return birth;
  if (birth?.isStillbirth) return registryService.getStillbirth(birth._id, signal);
  const known = birth?._id || birthId;
  if (known) return registryService.getBirth(known, signal);
  // Whoever has no record yet is nobody whom a search could find.
  return patientId ? registryService.getBirthOfChild(patientId, signal) : birth;
}

/** "3.2 kg (at birth)": a child is another one some weeks later. */
const measured = (format: (value: number) => string, measure?: LatestMeasure): string => {
  if (!measure) return '';
  const { value, from } = measure;
  const when = /^\d/.test(from) ? formatDay(from, 'short') : from;
  return `${format(value)}${when && ` (${when})`}`;
};

function Reactions({ of }: { of: readonly SevereReaction[] }) {
  return of.map(({ vaccineName, doseNumber, text, givenAt, lotNumber }) => (
    <Alert
      key={`${vaccineName} ${doseNumber} ${givenAt}`}
      color="critical"
      icon={<IconAlertOctagon size={20} />}
      mt="xs"
      py={8}
    >
      <b>Severe reaction to {vaccineName}: ask a doctor before the next dose.</b>{' '}
      {[text, [doseNumber, formatDay(givenAt as DateValue, 'short', '')].filter(Boolean).join(', ')]
        .filter(Boolean)
        .join(' · ')}
      {lotNumber && ` (lot ${lotNumber})`}
    </Alert>
  ));
}

/** One child: who it is and what speaks against a vaccine stay on top, whatever is open below. */
export function ChildRecord({ desk, child, stays, onBack }: ChildRecordProps) {
  // Whichever list it was opened from: only the coverage tells whose baby this is.
  const rights = useBirthRights(desk);
  const { patientId } = child;
  const showsVaccines = useImmunizationVisible() && patientId !== '';
  const [part, setPart] = useState<Part>(child.part ?? (showsVaccines ? 'vaccines' : 'birth'));
  const [isCotOpen, setCotOpen] = useState(false);
  const [paper, setPaper] = useState<BirthPaper>();
  const registration = useLoaded({
    choice: [patientId, child.birth?._id ?? child.birthId],
    load: async signal => ({ birth: await findBirth(child, signal) }),
    changes: ['births', 'stillbirths', 'patients'],
  });
  const birth = registration.data ? registration.data.birth : child.birth;
  const patient = useWholePatient({
    _id: patientId,
    name: child.name,
    ...(birth && {
      dateOfBirth: birth.bornAt,
      gender: birth.gender,
      bornAt: birth.bornAt,
      birthOrderInSet: birth.orderInSet,
      numberOfBirths: birth.setSize,
    }),
  });
  const { allergies, onRetry } = usePatientAllergies(patient);
  const reactions = useLoaded({
    choice: [patientId],
    when: showsVaccines,
    load: signal => loadSevereReactions(patientId, signal),
    changes: ['immunization'],
  });
  const growth = useGrowth(patientId);
  const stay =
    stays.find(each => patientId !== '' && each.patientId === patientId) ??
    (birth && findActiveNicuAdmissionForBirth(birth, stays));
  // Twins without names share all but their place and minute, also in a dialog's title.
  const fullName = nameWithMark(asText(patient.name) || child.name, patient);
  const isAlive = !isPatientDeceased(patient) && !birth?.isStillbirth;

  const certificate = useAction(async () => setPaper(await birthCertificate(birth!)), {
    failed: 'Failed to generate the certificate.',
  });
  const card = useAction(
    async () =>
      setPaper(
        await vaccinationCard(patientId, {
          bloodGroup: patient.bloodGroup || birth?.bloodGroup,
          guardian: birth?.motherName,
        }),
      ),
    { failed: 'Failed to generate Vaccination Card.' },
  );
  const { height, weight } = latestHeightWeight({
    growth: growth.data,
    raw: { ...birth?.raw, latestVitals: stay?.latestVitals },
  });
  const cot = stay && (stay.bedNumber ? `NICU, cot ${stay.bedNumber}` : 'NICU, no cot yet');
  const options: { value: Part; label: string }[] = [
    ...(showsVaccines ? [{ value: 'vaccines' as const, label: 'Vaccines' }] : []),
    ...(patientId
      ? [
          { value: 'growth' as const, label: 'Growth' },
          { value: 'vitals' as const, label: 'Vital signs' },
        ]
      : []),
    { value: 'birth', label: 'Birth' },
  ];
  const mayCertify = desk !== 'nurse' && (birth ? !isLocal(birth._id) : registration.loading);

  const certificateButton = mayCertify && (
    <Button variant="default" disabled={!birth} loading={certificate.busy} onClick={() => certificate.run()}>
      {birth?.isStillbirth ? 'Stillbirth certificate' : 'Birth certificate'}
    </Button>
  );

  return (
    <>
      {patientId ? (
        <PatientBar
          patient={patient}
          allergies={allergies}
          onRetry={onRetry}
          onBack={onBack}
          backLabel="Back to the list"
          place={[
            birth?.motherName && `mother ${birth.motherName}`,
            measured(formatWeight, weight),
            measured(formatHeight, height),
          ]
            .filter(Boolean)
            .join(' · ')}
          actions={
            <>
              {stay && (
                <Button
                  variant="light"
                  title={`${newbornState(stay).text}. ${newbornState(stay).from}`}
                  onClick={() => setCotOpen(true)}
                >
                  {cot}
                </Button>
              )}
              {certificateButton}
            </>
          }
        >
          {reactions.data && <Reactions of={reactions.data} />}
          {Boolean(reactions.error) && !reactions.data && (
            <Alert color="warning" mt="xs" py={8} role="alert">
              Earlier reactions to vaccines are not known: they could not be loaded.{' '}
              <Button size="compact-xs" variant="default" onClick={() => reactions.reload()}>
                Try again
              </Button>
            </Alert>
          )}
        </PatientBar>
      ) : (
        // A stillborn baby, and one whose registration waits here, has no record of its own.
        <PageHeader
          back={
            <ActionIcon aria-label="Back to the list" size="lg" onClick={onBack}>
              <IconArrowLeft size={20} />
            </ActionIcon>
          }
          title={birth ? nameWithMark(birth.name, birth.raw) : child.name}
          detail={birth?.isStillbirth ? 'Stillbirth' : 'This baby has no patient record yet'}
        >
          {certificateButton}
        </PageHeader>
      )}
      <ActionErrors of={[certificate, card]} />
      <Below of={[awaited(allergies), registration, reactions, growth]}>
        {options.length > 1 && (
          <div className="bn-parts">
            <ViewTabs label="Part of the record" value={part} onChange={setPart} options={options} />
          </div>
        )}
        {part === 'vaccines' && showsVaccines && (
          <VaccinePlanPanel
            key={patientId}
            patientId={patientId}
            childName={fullName}
            childMrn={asText(patient.mrn)}
            onChanged={() => void reactions.reload()}
            hidesReactions
            extraActions={
              <Button variant="default" size="compact-sm" loading={card.busy} onClick={() => card.run()}>
                Vaccination card
              </Button>
            }
          />
        )}
        {part === 'growth' && patientId && (
          <GrowthView
            key={patientId}
            patientId={patientId}
            name={fullName}
            born={patient.dateOfBirth || birth?.bornAt}
            sex={asText(patient.gender)}
            growth={growth}
            mayLog={isAlive && (rights.mayMeasure || desk === 'frontdesk')}
          />
        )}
        {part === 'vitals' && patientId && (
          <VitalsView
            key={patientId}
            patient={patient}
            stay={stay}
            mayMeasure={isAlive && rights.mayMeasure}
          />
        )}
        {part === 'birth' &&
          (registration.error && !registration.data ? (
            <Alert color="warning" role="alert">
              Failed to load the birth record.{' '}
              <Button size="compact-xs" variant="default" onClick={() => registration.reload()}>
                Try again
              </Button>
            </Alert>
          ) : (
            <BirthView
              key={patientId || birth?._id}
              desk={desk}
              birth={birth}
              patientId={patientId}
              rights={rights}
              isInUnit={stay !== undefined}
              name={fullName}
              bloodGroup={asText(patient.bloodGroup) || birth?.bloodGroup || ''}
            />
          ))}
      </Below>
      {isCotOpen && stay && (
        <NicuCotMapDialog
          admission={stay}
          babyName={fullName}
          canEditTeam={rights.mayAssignTeam(stay)}
          onClose={() => setCotOpen(false)}
        />
      )}
      {paper && <PrintableDocumentDialog {...paper} onClose={() => setPaper(undefined)} />}
    </>
  );
}
