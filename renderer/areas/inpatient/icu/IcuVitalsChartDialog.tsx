/*
 * Shows the vitals of one intensive care stay as a day chart, as a list of all readings or as
 * ventilator settings, and lets users correct readings of their own. Picking a reading swaps the
 * whole dialog for a correction form; saving or going back clears that choice and returns to the
 * chart. After a save the readings are loaded again and the parent is told. The form compares what
 * is typed with the reading it started from, and earlier values remain visible as amendments under
 * the chart.
 */
import { Button, Text, TextInput } from '@mantine/core';
import { useState } from 'react';
import { usePatientAllergies } from '#areas/patients/services/usePatientAllergies';
import { limitsNote } from '#core/clinical/vitalLimits';
import { counted } from '#core/display/counts';
import { asNumber, idOf } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';
import { capital } from '#core/kit/words';
import { getCurrentUser } from '#core/session/sessionStore';
import { Tag } from '#ui/badges/Tag';
import { MeasureFields } from '#ui/clinical/MeasureFields';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { ViewTabs } from '#ui/page/ViewTabs';
import { PatientTitle } from '#ui/people/PatientBar';
import {
  type IcuAdmission,
  type IcuVitalsReading,
  icuAdmissionsService,
} from '../services/icuAdmissionsService';
import { type Correction, changedFields, checkCorrection, correctionOf, misfits } from './correctionRules';
import { formatVitalNumber, icuVitalFields } from './icuVitals';
import { bedOfStay, contextOfStay, icuPerson } from './stayFacts';
import { hasSettings, useVentilatorSettings, VentilatorTable } from './VentilatorSettings';
import { VitalsDay } from './VitalsDay';
import { amendmentsOf, isCorrectable, labelOf, newestOf, valuesInWords } from './vitalsDay';

interface IcuVitalsChartDialogProps {
  admission: IcuAdmission;
  onClose: () => void;
  /** After a correction. */
  onChanged?: () => void;
}

/**
 * 'machine' is offered as a tab only when there are ventilator settings; the other two are there
 * whenever the chart has something to show.
 */
type Shown = 'day' | 'all' | 'machine';

/** What was measured in intensive care; one's own slips can be corrected for an hour. */
export function IcuVitalsChartDialog({ admission, onClose, onChanged }: IcuVitalsChartDialogProps) {
  const id = idOf(admission);
  const [shown, setShown] = useState<Shown>('day');
  const [corrected, correct] = useState<IcuVitalsReading>();
  // Loaded here and not in the tabs, so switching between them needs no new request.
  const vitals = useLoaded({
    choice: [id],
    load: signal => icuAdmissionsService.getReadings(admission, signal),
    changes: ['icuVitals'],
  });
  const settings = useVentilatorSettings(id);
  const context = contextOfStay(admission);
  // Decides which readings count as the user's own, both for the word 'You' and for the button
  // that corrects.
  const userId = idOf(getCurrentUser());
  // This return has to stay below all the hooks, since React needs them in the same order on every
  // render. As the state lives in this component, the tab that was open is still open when the
  // form is left.
  if (corrected)
    return (
      <CorrectReading
        admission={admission}
        reading={corrected}
        onBack={() => correct(undefined)}
        onSaved={() => {
          correct(undefined);
          // Fetches the corrected values with their amendment. The form is already closed by then,
          // so the old values may be seen for a moment.
          void vitals.reload();
          onChanged?.();
        }}
      />
    );
  // The day chart offers a correction for this one reading only; older ones are corrected from the
  // list of all readings. It is undefined until the readings have arrived, and also if there are
  // none.
  const last = vitals.data && newestReading(vitals.data);
  // The chart counts as empty only if there are neither readings nor ventilator settings, so a
  // patient with settings alone still gets the tabs. The day view also lists the amendments under
  // the chart, with the time of their reading, because there they do not stand beside it.
  return (
    <Dialog
      title={<Title title="Vitals chart" admission={admission} />}
      sub={`Bed ${bedOfStay(admission)}`}
      size="min(1240px, 97vw)"
      onClose={onClose}
      foot={
        <>
          <Text size="sm" c="gray.7" mr="auto">
            You can correct your own reading for 60 minutes after recording it.
          </Text>
          <Button variant="default" onClick={onClose}>
            Close
          </Button>
        </>
      }
    >
      <Loaded
        from={vitals}
        failed="Could not load the vitals chart."
        empty="No vitals recorded for this admission yet."
        isEmpty={readings => readings.length === 0 && !hasSettings(settings)}
      >
        {readings => (
          <>
            <div style={{ display: 'flex', alignItems: 'center', gap: 12, marginBottom: 10 }}>
              <ViewTabs
                label="Vitals"
                value={shown}
                onChange={setShown}
                options={[
                  { value: 'day', label: 'Last 24 hours' },
                  { value: 'all', label: 'All readings', count: readings.length },
                  ...(hasSettings(settings)
                    ? [{ value: 'machine' as const, label: 'Ventilator', count: settings.data?.length }]
                    : []),
                ]}
              />
              <Text size="xs" c="gray.7">
                {limitsNote(context.ageDays)}
              </Text>
            </div>
            {shown === 'machine' ? (
              <div className="icu-machine">
                <VentilatorTable from={settings} />
              </div>
            ) : shown === 'day' ? (
              <>
                <VitalsDay
                  fields={icuVitalFields(context.ageDays)}
                  readings={readings}
                  context={context}
                  latestTools={
                    last &&
                    isCorrectable(last, userId) && (
                      <Button variant="subtle" size="compact-xs" onClick={() => correct(last)}>
                        Correct
                      </Button>
                    )
                  }
                />
                {readings.map(reading => (
                  <Amendments key={idOf(reading)} reading={reading} userId={userId} withTime />
                ))}
              </>
            ) : (
              readings.map(reading => (
                <Reading
                  key={idOf(reading)}
                  reading={reading}
                  userId={userId}
                  onCorrect={() => correct(reading)}
                />
              ))
            )}
          </>
        )}
      </Loaded>
    </Dialog>
  );
}

/**
 * Walks through all readings instead of trusting their order. Times are compared as text, which
 * needs them written in one sortable format. Of two with the same time, the one that comes first
 * in the list is kept.
 */
const newestReading = (readings: readonly IcuVitalsReading[]) =>
  readings.reduce<IcuVitalsReading | undefined>(
    (best, each) => (best && String(best.recordedAt) >= String(each.recordedAt) ? best : each),
    undefined,
  );

/**
 * Shared by the chart and the correction form, so both name the patient and the allergies in the
 * same way. It is a component and not a plain function because it calls a hook.
 */
const Title = ({ title, admission }: { title: string; admission: IcuAdmission }) => {
  const person = icuPerson(admission);
  return (
    <PatientTitle
      title={title}
      patient={{ ...person, name: admission.patient.name || 'Patient' }}
      allergies={usePatientAllergies(person).allergies}
    />
  );
};

interface ReadingProps {
  reading: IcuVitalsReading;
  userId: string;
}

/**
 * Whoever recorded the reading is named as 'You', else by name, else by the place it was taken in,
 * and as an unknown clinician if neither is known. Whether it may be corrected is a separate
 * question, left to isCorrectable.
 */
function Reading({ reading, userId, onCorrect }: ReadingProps & { onCorrect: () => void }) {
  // Without a known user nothing counts as own; the first test keeps an empty id from matching a
  // reading whose recorder is empty too.
  const isOwn = userId !== '' && reading.recordedBy === userId;
  return (
    <article className="icu-reading" data-critical={reading.isCriticalAlert || undefined}>
      <header>
        <strong>{formatDateTime(reading.recordedAt)}</strong>
        <span>
          {isOwn
            ? 'You'
            : String(reading.recordedByName || capital(reading.takenIn ?? '') || 'Unknown clinician')}
        </span>
        {reading.isCriticalAlert && <Tag color="critical">Critical</Tag>}
        {amendmentsOf(reading).length > 0 && <Tag color="info">Corrected</Tag>}
        {isCorrectable(reading, userId) && (
          <Button variant="default" size="compact-sm" onClick={onCorrect}>
            Correct
          </Button>
        )}
      </header>
      <p className="icu-values">
        {valuesInWords(reading).map(text => (
          <span key={text}>{text}</span>
        ))}
      </p>
      <Amendments reading={reading} userId={userId} />
    </article>
  );
}

/**
 * Gives one line for each amendment and nothing for a reading that was not corrected. withTime is
 * set where the lines stand apart from their reading and would otherwise not say which one they
 * mean.
 */
function Amendments({ reading, userId, withTime }: ReadingProps & { withTime?: boolean }) {
  return amendmentsOf(reading).map(({ amendedAt, amendedBy, reason, previous }) => {
    const by = amendedBy === userId ? ' by you' : reading.amendedByName ? ` by ${reading.amendedByName}` : '';
    // Holds the values from before the correction. A previous heart rate of 18 becomes its label
    // followed by 18, and several values are joined with commas behind 'was'.
    const before = Object.entries(previous).map(
      ([key, value]) => `${labelOf(key)} ${formatVitalNumber(value)}`,
    );
    return (
      <p key={`${amendedAt} ${reason}`} className="icu-amended">
        {withTime && <b>{formatDateTime(reading.recordedAt)} </b>}
        Corrected {formatDateTime(amendedAt)}
        {by}: {reason} (was {before.join(', ')})
      </p>
    );
  });
}

interface CorrectReadingProps {
  admission: IcuAdmission;
  reading: IcuVitalsReading;
  onBack: () => void;
  onSaved: () => void;
}

/**
 * The fields depend on the patient's age, as in the day chart. The checks, the markers and the
 * request are worked out from the same fields and the same reading, so what is shown as changed is
 * measured against one original.
 */
function CorrectReading({ admission, reading, onBack, onSaved }: CorrectReadingProps) {
  const fields = icuVitalFields(contextOfStay(admission).ageDays);
  // The inputs work on text: 81 becomes '81', and a value that was not measured becomes an empty
  // input. Because of the ?? a measured 0 stays '0' and is not taken for missing.
  const texts = Object.fromEntries(fields.map(({ key }) => [key, String(asNumber(reading[key]) ?? '')]));
  const draft = useDraft<Correction, unknown>({
    first: { texts, reason: '' },
    check: form => checkCorrection(fields, reading, form),
    // What goes out is built by correctionOf from the original and the form, not taken from the
    // texts as typed. The ids of both the stay and the reading are needed to address it.
    save: form =>
      icuAdmissionsService.correctVitals(idOf(admission), idOf(reading), correctionOf(fields, reading, form)),
    done: 'Reading corrected. The original values are kept on the chart.',
    failed: 'Could not correct the reading.',
    onDone: onSaved,
  });
  const { values, change, field } = draft;
  // Worked out anew with every keystroke. When 18 is changed to 81, the heart rate's label gains
  // '(was 18)' and the line below counts one changed value; typing 18 again takes both back.
  const changed = changedFields(fields, reading, values.texts);
  const was = (key: string) => newestOf([reading], key)?.value;
  // Cancel and close both lead back to the chart, not out of it. The status line shows the error
  // on the values if there is one, and otherwise the number of changes or a hint to make one.
  return (
    <FormDialog
      title={<Title title="Correct reading" admission={admission} />}
      sub={`Bed ${bedOfStay(admission)} · recorded ${formatDateTime(reading.recordedAt)}`}
      size={900}
      draft={draft}
      submit="Save correction"
      cancel="Back"
      onCancel={onBack}
      onClose={onBack}
    >
      <MeasureFields
        fields={fields.map(each =>
          changed.includes(each.key)
            ? { ...each, label: `${each.label} (was ${formatVitalNumber(was(each.key))})` }
            : each,
        )}
        texts={values.texts}
        problems={misfits(fields, reading, values.texts)}
        disabled={draft.busy}
        onChange={(key, text) => change({ texts: { ...values.texts, [key]: text } })}
      />
      <Text size="sm" mb="sm" role="status" c={field('texts').error ? 'red.8' : undefined}>
        {field('texts').error ??
          (changed.length > 0
            ? `${counted(changed.length, 'value')} changed`
            : 'Change a value to correct it')}
      </Text>
      <TextInput
        label="Reason for correction"
        placeholder="e.g. Typed 18 instead of 81 for heart rate"
        withAsterisk
        {...field('reason')}
      />
    </FormDialog>
  );
}
