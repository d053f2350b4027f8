import { Button, Menu, UnstyledButton } from '@mantine/core';
import { IconCloudOff } from '@tabler/icons-react';
import { useCallback, useEffect, useState } from 'react';
import { patientOf } from '#areas/patients/services/patient';
import { isFeatureVisible, useFacilityFeatures } from '#core/access/features';
import { InTurn } from '#ui/data/InTurn';
import { useLoaded } from '#ui/data/useLoaded';
import { lazyDialog } from '#ui/dialogs/lazyDialog';
import { NoticeRoom } from '#ui/page/NoticeRoom';
import { patientNumber } from '#ui/people/patientFacts';
import type { IdentifiedPatient } from '#ui/people/patientIdentity';
import { customFormsService, hasNoForms } from '../services/customFormsService';
import type { AvailableForm, FormPlaceContext } from '../services/formPlaces';
import { rememberPatient } from '../services/offlineForms';
import { barForms, entryToOpen, formHint, isDone, mergeOffers, stateText } from './formsBarRules';
import './forms-bar.css';

// The bar stands on screens that open at once; most forms are opened much later.
const CustomFormEntryRecorder = lazyDialog(() =>
  import('./CustomFormEntryRecorder').then(module => module.CustomFormEntryRecorder),
);

export interface PatientFormsBarProps extends FormPlaceContext {
  /** As the screen has them: without a connection it may be all that there is to head a form with. */
  patient?: IdentifiedPatient;
  /** More places whose forms count here. */
  also?: readonly string[];
  admissionId?: string;
  title?: string;
  className?: string;
  /** After something was saved, signed or withdrawn. */
  onChange?: () => void;
  /** Once it takes the room that it needs. */
  onReady?: () => void;
}

const OFFLINE_HINT =
  'You are offline: these forms come from the copy saved on this device. Entries are sent when the connection is back.';

/** The facility has forms of its own; nothing known counts as yes. */
export function useHasCustomForms(): boolean {
  useFacilityFeatures();
  return isFeatureVisible('forms.custom');
}

function factsOf(patient: IdentifiedPatient) {
  const { name: fullName, gender, dateOfBirth } = patientOf({ ...patient });
  return { fullName, mrn: patientNumber(patient), gender, dateOfBirth };
}

/** What a place offers, and what others do whose forms count there too: those that this person may not see have none. */
async function loadOffers(context: FormPlaceContext, also: readonly string[], signal: AbortSignal) {
  const ask = async (touchpoint: string) => ({
    ...(await customFormsService.available({ ...context, touchpoint }, signal)),
    touchpoint,
  });
  const others = also.filter(place => place !== context.touchpoint).map(ask);
  const offers = await Promise.allSettled([ask(context.touchpoint), ...others]);
  const failed = offers.find(
    (offer, place) => offer.status === 'rejected' && (place === 0 || !hasNoForms(offer.reason)),
  );
  if (failed?.status === 'rejected') throw failed.reason;
  return mergeOffers(offers.flatMap(offer => (offer.status === 'fulfilled' ? [offer.value] : [])));
}

/** Whether the bar takes its room yet, for the fields `Below` it. */
export function useFormsBarReady() {
  const [data, setData] = useState<'ready'>();
  return {
    ready: { data, error: null, waiting: false },
    onReady: useCallback(() => setData('ready'), []),
  };
}

/** The forms that a place offers for a patient; one click fills one in. Nothing where there is none. */
export function PatientFormsBar(props: PatientFormsBarProps) {
  const { touchpoint, patientId, encounterId, encounterType, departmentId, enrolmentId, workspaceTab } =
    props;
  const { title = 'Forms', also = [] } = props;
  const isLive = useHasCustomForms() && Boolean(touchpoint && patientId);
  const context = {
    touchpoint,
    patientId,
    encounterId,
    encounterType,
    departmentId,
    enrolmentId,
    workspaceTab,
  };
  const offered = useLoaded({
    choice: [...Object.values(context), ...also],
    when: isLive,
    load: async signal => {
      if (props.patient) await rememberPatient(patientId, factsOf(props.patient));
      return loadOffers(context, also, signal);
    },
    changes: ['custom-form-entries'],
    // Others write here too.
    every: 60_000,
  });
  const isReady = !isLive || !offered.loading;
  const { onReady } = props;
  useEffect(() => {
    if (isReady) onReady?.();
  }, [isReady, onReady]);
  // With whom it was opened: what is being filled in never becomes another patient's.
  const [opened, setOpened] = useState<{ form: AvailableForm; place: PatientFormsBarProps }>();

  const { data, error } = offered;
  // A required one must not vanish in silence.
  const isUnknown = !data && Boolean(error) && !hasNoForms(error);
  const { chips, others } = barForms(data?.forms ?? []);
  const open = (form: AvailableForm) => setOpened({ form, place: props });
  const missing = data?.requiredMissing.length ?? 0;
  return (
    <>
      {/* What stands below waits a moment for it. */}
      {isLive && <InTurn ready={!offered.loading}>{() => null}</InTurn>}
      <NoticeRoom name={`forms of ${touchpoint} ${workspaceTab ?? ''}`} awaited={isLive && offered.loading}>
        {isUnknown && (
          <section className="fb-bar" aria-label={title} role="status">
            <h3>{title}</h3>
            <span>The forms for this patient could not be loaded.</span>
            <Button variant="default" size="compact-xs" loading={offered.loading} onClick={offered.reload}>
              Try again
            </Button>
          </section>
        )}
        {chips.length + others.length > 0 && (
          <section className={['fb-bar', props.className].filter(Boolean).join(' ')} aria-label={title}>
            <h3>{title}</h3>
            {data?.offline && (
              <span className="fb-offline" title={OFFLINE_HINT}>
                <IconCloudOff size={14} aria-hidden="true" />
                Offline
              </span>
            )}
            {chips.map(form => (
              <UnstyledButton
                key={`${form.formCode} ${form.placementId}`}
                className="fb-chip"
                data-state={isDone(form) ? 'done' : form.requirement}
                title={formHint(form)}
                onClick={() => open(form)}
              >
                {form.name} <small>{stateText(form)}</small>
              </UnstyledButton>
            ))}
            {others.length > 0 && (
              <Menu position="bottom-start">
                <Menu.Target>
                  <UnstyledButton className="fb-chip">More forms ({others.length}) ▾</UnstyledButton>
                </Menu.Target>
                <Menu.Dropdown mah={360} style={{ overflowY: 'auto' }}>
                  {others.map(form => (
                    <Menu.Item
                      key={`${form.formCode} ${form.placementId}`}
                      title={formHint(form)}
                      onClick={() => open(form)}
                    >
                      {form.name}
                    </Menu.Item>
                  ))}
                </Menu.Dropdown>
              </Menu>
            )}
            {missing > 0 && <b className="fb-missing">{missing} required not done</b>}
          </section>
        )}
      </NoticeRoom>
      {opened && (
        <CustomFormEntryRecorder
          formCode={opened.form.formCode}
          formName={opened.form.name}
          entryId={entryToOpen(opened.form)}
          readOnly={opened.form.readOnly}
          patientId={opened.place.patientId}
          ctx={{
            touchpoint: opened.form.touchpoint ?? opened.place.touchpoint,
            placementId: opened.form.placementId,
            encounterId: opened.place.encounterId,
            encounterType: opened.place.encounterType,
            admissionId: opened.place.admissionId,
            departmentId: opened.place.departmentId,
            enrolmentId: opened.place.enrolmentId,
          }}
          onClose={() => setOpened(undefined)}
          onSaved={() => {
            void offered.reload();
            props.onChange?.();
          }}
        />
      )}
    </>
  );
}
