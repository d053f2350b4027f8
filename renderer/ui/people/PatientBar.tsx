import { ActionIcon } from '@mantine/core';
import { IconArrowLeft } from '@tabler/icons-react';
import { type ReactNode, useState } from 'react';
import { type AllergyState, allergiesInWords, areStillLoading } from '#core/clinical/allergyState';
import { idOf } from '#core/kit/answers';
import { wholeNumbers } from '../page/wholeNumbers';
import { useWayBack } from '../shell/wayBack';
import { AllergyNote } from './AllergyNote';
import { useAllergyEditor } from './allergyEditor';
import { PatientWarningTags } from './PatientWarningTags';
import { PersonAvatar } from './PersonAvatar';
import { patientName } from './patientFacts';
import { factsSoFar, type IdentifiedPatient, identityFacts, patientDeath } from './patientIdentity';
import { usePatientWarnings } from './patientWarnings';
import { useAwaitedHead } from './useAwaitedHead';
import './patient-bar.css';

interface Whose {
  patient: IdentifiedPatient;
  /** From `allergyState`; in the areas, `usePatientAllergies` loads it. */
  allergies: AllergyState;
}

interface PatientBarProps extends Whose {
  /** Loads the allergies once more where that failed. */
  onRetry?: () => void;
  /** An address that the page may show. */
  picture?: string;
  onBack?: () => void;
  backLabel?: string;
  /** Beside the identity: ward and bed, when they came. */
  place?: ReactNode;
  /** The critical results stand below, with all that belongs to them. */
  resultsBelow?: boolean;
  /** Beside the name, quietly: known illnesses. */
  known?: ReactNode;
  /** Below the allergies: what nobody may overlook. */
  alerts?: ReactNode;
  /** After the place, such as the kind of visit; it needs none. */
  badge?: ReactNode;
  /** What can be done here, the main button last: a few, all there from the start. Many stand in the second row. */
  actions?: ReactNode;
  /** A second row: where one is in the record, what is still open. */
  children?: ReactNode;
}

/** Nobody asks a dead person any more: what is known of them still counts. */
const isOfNoUse = ({ kind }: AllergyState) => kind === 'notAsked' || kind === 'loading';

/** The allergies come with the record. */
const factsOf = ({ patient, allergies }: Whose) =>
  areStillLoading(allergies) ? factsSoFar(patient) : identityFacts(patient);

/**
 * Whose record this is, at the top of a page; it stays while the rest scrolls. What can be pressed in it has a place that
 * depends on nothing that comes later: facts and dangers have columns of their own, in which they grow downwards.
 */
export function PatientBar(props: PatientBarProps) {
  const {
    patient,
    allergies,
    onRetry,
    picture,
    onBack,
    backLabel = 'Back',
    place,
    resultsBelow = false,
    known,
    alerts,
    badge,
    actions,
    children,
  } = props;
  useWayBack(onBack);
  const name = patientName(patient);
  const death = patientDeath(patient);
  const editor = useAllergyEditor(allergies);
  const Editor = death || !idOf(patient) ? undefined : editor;
  // Kept as it was opened: what is typed must not go when the allergies are loaded anew.
  const [opened, setOpened] = useState<{ of: string; Editor: NonNullable<typeof Editor> }>();
  const id = idOf(patient);
  const Opened = opened?.of === id ? opened.Editor : undefined;
  return (
    <header className="pt-bar" data-deceased={death ? true : undefined}>
      <div className="pt-row">
        <div className="pt-whom">
          {onBack && (
            <ActionIcon aria-label={backLabel} size="lg" onClick={onBack}>
              <IconArrowLeft size={20} />
            </ActionIcon>
          )}
          <PersonAvatar name={name} picture={picture} size={40} />
          <div className="pt-who">
            <div className="pt-name">
              <h1>
                {name} {death && <span className="pt-death">{death}</span>}
              </h1>
              {known && <div className="pt-known">{known}</div>}
            </div>
            <p>
              {wholeNumbers(factsOf(props).join(' · '))}
              {place && <> · {wholeNumbers(place)}</>} {badge}
            </p>
          </div>
        </div>
        <div className="pt-dangers">
          {!(death && isOfNoUse(allergies)) && (
            <AllergyNote
              state={allergies}
              onRetry={onRetry}
              onEdit={Editor && (() => setOpened({ of: id, Editor }))}
            />
          )}
          {alerts}
          <PatientWarningTags patient={patient} resultsBelow={resultsBelow} />
        </div>
        {actions && <div className="pt-actions">{actions}</div>}
      </div>
      {Opened && <Opened patient={patient} allergies={allergies} onClose={() => setOpened(undefined)} />}
      {children}
    </header>
  );
}

/** The same in one line that wraps, for list entries, questions and the foot of a form. */
export function PatientLine({ patient, allergies }: Whose) {
  const death = patientDeath(patient);
  const warnings = usePatientWarnings(patient);
  const isNeutral = allergies.kind === 'none' || allergies.kind === 'loading';
  // One that was found since would be missing.
  const old = 'oldness' in allergies ? allergies.oldness : undefined;
  return (
    <span className="pt-line" {...useAwaitedHead(allergies)}>
      <b>{patientName(patient)}</b>
      <span>{wholeNumbers([death, ...factsOf({ patient, allergies })].filter(Boolean).join(' · '))}</span>
      {!(death && isOfNoUse(allergies)) && (
        <span className="pt-line-allergies" data-kind={isNeutral ? 'none' : allergies.kind}>
          {allergies.kind === 'named' && 'Allergies '}
          {allergiesInWords(allergies)}
          {old && ` (${old})`}
        </span>
      )}
      {!death && warnings.length > 0 && (
        <span className="pt-line-warnings">
          {warnings.map(({ kind, text, isUrgent }, at) => (
            <span key={`${kind} ${text}`} data-urgent={isUrgent || undefined}>
              {at > 0 && ' · '}
              {text}
            </span>
          ))}
        </span>
      )}
    </span>
  );
}

/**
 * The title of a dialog about one patient. It stands in the dialog's head, which stays while the rest scrolls:
 * `<Dialog title={<PatientTitle title="Record vital signs" patient={…} allergies={…} />} …>`
 */
export const PatientTitle = ({ title, ...whose }: Whose & { title: ReactNode }) => (
  <span className="pt-title">
    {title}
    <PatientLine {...whose} />
  </span>
);
