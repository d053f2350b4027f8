/*
 * Shows a patient's newest ENT examination with diagrams and the earlier ones below, and swaps to
 * a form for recording another. The form starts from the newest examination, and the systems
 * carried over are listed in old until somebody confirms, changes or clears them. While that list
 * has entries, saving is blocked and a warning names them. Saving adds a new record through the
 * service, then asks the owner to read again and closes the form. Wording, checks and the request
 * body come from the exam rules.
 */
import { Alert, Button, Checkbox, Select, Textarea, TextInput } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { type ReactNode, useState } from 'react';
import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import { formatDay } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { LoadFailed } from '#ui/data/Loaded';
import type { LoadedState } from '#ui/data/useLoaded';
import { LEAVES_FORM } from '#ui/dialogs/innerForm';
import { useKeptDraft } from '#ui/dialogs/keptTyping';
import { useDraft } from '#ui/dialogs/useDraft';
import { FactList } from '#ui/page/FactList';
import { PageCard } from '#ui/page/PageCard';
import { Row, Rows } from '#ui/page/Rows';
import { ClinicChips } from '../shared/clinicFields';
import { NeckNodeLevelsDiagram, NoseDiagram, TonsilsDiagram, TympanicMembraneDiagram } from './ExamDiagrams';
import {
  EMPTY_ENT_FINDINGS,
  type EntExamCatalogue,
  type EntExamFindings,
  type EntOption,
  type EntPatientData,
  SIDES,
} from './entRecords';
import {
  checkExam,
  EAR_SYSTEMS,
  type ExamForm,
  examBody,
  examSummary,
  findingsInWords,
  newExam,
  SYSTEM_TITLES,
  type System,
  withoutSystem,
} from './examRules';
import './ent.css';

interface EntExaminationPanelProps {
  departmentId: string;
  enrolment: { _id: string };
  /**
   * Decides whether the button that opens the form is there. The form does not ask again, so it
   * must not be reached another way.
   */
  canEdit: boolean;
  data: EntPatientData;
  /**
   * The whole loading state and not just the list, because the panel also needs the error and the
   * reload. Recorded examinations are shown even while it is missing.
   */
  catalogue: LoadedState<EntExamCatalogue>;
  /** After a save: the panel reads its data again. */
  onSaved: () => void;
}

/** The structured examination of ear, nose, throat and neck. Each is a record of its own; none is changed afterwards. */
export function EntExaminationPanel(props: EntExaminationPanelProps) {
  const { canEdit, data, catalogue } = props;
  const [isRecording, setIsRecording] = useState(false);
  const { latestExam: latest, exams } = data;
  // The form needs the catalogue for its choices, so both conditions must hold. The hook above has
  // to stay before this early return, as React needs the same hooks on every drawing.
  if (isRecording && catalogue.data)
    return <NewExamination {...props} options={catalogue.data} onClose={() => setIsRecording(false)} />;
  // Undefined without an examination; an empty summary is likewise left out below.
  const summary = latest && examSummary(latest.findings, catalogue.data);
  return (
    <>
      <PageCard
        title={latest ? `ENT examination · ${formatDay(latest.examinedOn)}` : 'ENT examination'}
        room="ENT examination"
        tools={
          canEdit && (
            <Button
              size="xs"
              disabled={!catalogue.data}
              title={catalogue.data ? undefined : 'What can be found is still loading'}
              onClick={() => setIsRecording(true)}
            >
              {latest ? 'New examination' : 'Record examination'}
            </Button>
          )
        }
      >
        {canEdit && !catalogue.data && Boolean(catalogue.error) && (
          <LoadFailed
            error={catalogue.error}
            what="The list of findings could not be loaded."
            onRetry={() => void catalogue.reload()}
            busy={catalogue.loading}
          />
        )}
        {latest ? (
          <>
            {summary && <p className="en-line">{summary}</p>}
            {latest.diagnosis && (
              <p className="en-line">
                <b>Diagnosis:</b> {latest.diagnosis}
              </p>
            )}
            {latest.notes && <p className="en-line">{latest.notes}</p>}
            <FactList facts={findingsInWords(latest.findings, catalogue.data)} />
          </>
        ) : (
          <p className="en-line">No examination recorded yet.</p>
        )}
        <Diagrams of={latest?.findings ?? EMPTY_ENT_FINDINGS} />
      </PageCard>
      {exams.length > 1 && (
        <PageCard title="Earlier examinations" count={exams.length - 1} flush>
          <Rows label="Earlier examinations" rows={exams.slice(1)} pageSize={8}>
            {each => (
              <Row
                key={each._id}
                title={formatDay(each.examinedOn)}
                detail={
                  [
                    each.diagnosis,
                    ...findingsInWords(each.findings, catalogue.data).map(
                      ([title, text]) => `${title}: ${text}`,
                    ),
                    each.notes,
                  ]
                    .filter(Boolean)
                    .join(' · ') || '—'
                }
              />
            )}
          </Rows>
        </PageCard>
      )}
    </>
  );
}

/**
 * Draws saved findings, the empty findings and the form's values alike. In the form it gets the
 * draft, so the drawings follow each choice before anything is saved. ExamForm must therefore keep
 * ear, nose, throat and neck in the shape of EntExamFindings.
 */
const Diagrams = ({ of: { ear, nose, throat, neck } }: { of: EntExamFindings }) => (
  <div className="en-diagrams">
    {SIDES.map(side => (
      <TympanicMembraneDiagram key={side} side={side} finding={ear[side].tm} canal={ear[side].canal} />
    ))}
    <NoseDiagram septum={nose.septum} polyps={nose.polyps} />
    <TonsilsDiagram grade={throat.tonsils} />
    <NeckNodeLevelsDiagram nodes={neck.nodes} />
  </div>
);

/**
 * Adds the loaded catalogue as options, so that the form need not deal with one that is still
 * loading.
 */
interface NewExaminationProps extends EntExaminationPanelProps {
  options: EntExamCatalogue;
  onClose: () => void;
}

function NewExamination({ departmentId, enrolment, data, options, onClose, onSaved }: NewExaminationProps) {
  // Of when the form was opened: a colleague's newer one is not what stands in it.
  const [latest] = useState(data.latestExam);
  // Built once for the life of the form. Later drawings reuse the same starting values, so a
  // reload of the panel's data does not change what the draft began from.
  const [first] = useState(() => newExam(latest));
  // Holds the values, the checking and the saving. The form below reads from it and changes it
  // through change, and the buttons follow its busy state.
  const draft = useDraft<ExamForm, unknown>({
    first,
    check: checkExam,
    wrong: 'Enter what was found.',
    // The form is turned into the request body here and not earlier, so the draft keeps working
    // with the form's own shape, old included.
    save: form => departmentWorkspaceService.addEntExam(departmentId, enrolment._id, examBody(form)),
    done: 'Examination saved.',
    // Runs after a successful save. The owner is asked to read again before the form closes,
    // because closing alone would leave the panel with the examinations it already had.
    onDone: () => {
      onSaved();
      onClose();
    },
  });
  // The enrolment is part of the name, so typing kept for one patient does not turn up in
  // another's form.
  useKeptDraft(`ENT examination ${enrolment._id}`, draft);
  // Changes go through set below, which also takes the system off the old list. With nose and neck
  // still old, choosing a septum finding leaves just neck. Calling change directly would leave the
  // system marked as not looked at.
  const { values, change } = draft;
  /** Whoever changes something in a system has looked at it. */
  const set = (system: System, changes: Partial<ExamForm>) =>
    change({ ...changes, old: values.old.filter(each => each !== system) });
  // Frames one system's fields. While it is old it shows the day the findings are from and two
  // ways out: "Still so" sets no changes and merely takes the name off the list, the other button
  // hands the values to withoutSystem. The attribute becomes undefined and not false, so that
  // React leaves it out once the system is confirmed.
  const system = (name: System, fields: ReactNode) => (
    <fieldset key={name} className="en-system" data-old={values.old.includes(name) || undefined}>
      <legend>{SYSTEM_TITLES[name]}</legend>
      {values.old.includes(name) && (
        <div className="en-old">
          <Tag color="warning">from {formatDay(latest?.examinedOn)}</Tag>
          <Button size="compact-xs" variant="light" onClick={() => set(name, {})}>
            Still so
          </Button>
          <Button size="compact-xs" variant="subtle" onClick={() => change(withoutSystem(values, name))}>
            {name === 'text' ? 'Clear' : 'Not examined'}
          </Button>
        </div>
      )}
      {fields}
    </fieldset>
  );
  const { ear, nose, throat, neck } = values;
  // The same list feeds the warning and the disabled save button, so a blocked save has its reason
  // on the screen. The free text counts as a system too and has to be confirmed like the others.
  const open = values.old.map(each => SYSTEM_TITLES[each].toLowerCase());
  return (
    <PageCard title="ENT examination">
      <form onSubmit={draft.submit} aria-label="New examination" noValidate>
        <ActionError of={draft} />
        <Diagrams of={values} />
        <div className="en-systems">
          {SIDES.map(side => {
            // The two ears are separate systems: confirming the right one says nothing about the
            // left.
            const own = ear[side];
            // Copies at each depth, since a partial change replaces whole keys: without the
            // spreads, a new canal finding would drop the drum finding of this ear or all of the
            // other ear.
            const put = (changes: Partial<typeof own>) =>
              set(EAR_SYSTEMS[side], { ear: { ...ear, [side]: { ...own, ...changes } } });
            return system(
              EAR_SYSTEMS[side],
              <>
                <Finding label="Ear drum" of={options.ear.tm} value={own.tm} onChange={tm => put({ tm })} />
                {own.tm === 'perforation' && (
                  <Finding
                    label="Perforation site"
                    of={options.ear.perforationSite}
                    value={own.perforationSite}
                    onChange={perforationSite => put({ perforationSite })}
                  />
                )}
                <Finding
                  label="Canal"
                  of={options.ear.canal}
                  value={own.canal}
                  onChange={canal => put({ canal })}
                />
              </>,
            );
          })}
          {system(
            'nose',
            <>
              {(['septum', 'turbinates', 'polyps', 'discharge'] as const).map(name => (
                <Finding
                  key={name}
                  label={name[0]!.toUpperCase() + name.slice(1)}
                  of={options.nose[name]}
                  value={nose[name]}
                  onChange={value => set('nose', { nose: { ...nose, [name]: value } })}
                />
              ))}
              <Checkbox
                label="Mass"
                checked={nose.mass === true}
                onChange={event => set('nose', { nose: { ...nose, mass: event.currentTarget.checked } })}
              />
            </>,
          )}
          {system(
            'throat',
            (['tonsils', 'pharynx', 'larynx'] as const).map(name => (
              <Finding
                key={name}
                label={name[0]!.toUpperCase() + name.slice(1)}
                of={options.throat[name]}
                value={throat[name]}
                onChange={value => set('throat', { throat: { ...throat, [name]: value } })}
              />
            )),
          )}
          {system(
            'neck',
            <>
              <ClinicChips
                label="Lymph node levels"
                values={neck.nodes}
                options={options.neck.nodeLevels.map(({ value }) => ({ value, label: value }))}
                onChange={chosen => {
                  // Levels already chosen keep their place and new ones go to the end, whatever
                  // order the chips report. With II and IV in the form and IV, II and V reported,
                  // kept is II, IV.
                  const kept = neck.nodes.filter(level => chosen.includes(level));
                  // Continuing the example, just V is new here, and the form ends up with II, IV,
                  // V. A level that was unticked is in neither list and so disappears.
                  const added = chosen.filter(level => !kept.includes(level));
                  set('neck', { neck: { ...neck, nodes: [...kept, ...added] } });
                }}
              />
              <Finding
                label="Thyroid"
                of={options.neck.thyroid}
                value={neck.thyroid}
                onChange={thyroid => set('neck', { neck: { ...neck, thyroid } })}
              />
              <Checkbox
                label="Neck mass"
                checked={neck.mass === true}
                onChange={event => set('neck', { neck: { ...neck, mass: event.currentTarget.checked } })}
              />
            </>,
          )}
          {system(
            'text',
            <>
              <TextInput
                label="Diagnosis"
                placeholder="e.g. R CSOM, allergic rhinitis"
                value={values.diagnosis}
                onChange={event => set('text', { diagnosis: event.currentTarget.value })}
              />
              <Textarea
                label="Notes"
                rows={2}
                value={values.notes}
                onChange={event => set('text', { notes: event.currentTarget.value })}
              />
            </>,
          )}
        </div>
        {open.length > 0 && (
          <Alert color="yellow" icon={<IconAlertTriangle size={18} />} mb="md">
            Not looked at yet: {open.join(', ')}. Say whether what was found on{' '}
            {formatDay(latest?.examinedOn)} is still so.
          </Alert>
        )}
        <div className="en-foot">
          <Button
            {...LEAVES_FORM}
            variant="default"
            disabled={draft.busy}
            onClick={() => draft.leave(onClose)}
          >
            Cancel
          </Button>
          <Button type="submit" disabled={draft.busy || open.length > 0}>
            {draft.busy ? 'Saving…' : 'Save examination'}
          </Button>
        </div>
      </form>
    </PageCard>
  );
}

/**
 * The form writes "nothing chosen" as an empty text, so value and onChange deal in texts and not
 * in null.
 */
interface FindingProps {
  label: string;
  /**
   * The choices as the catalogue gives them; they go to the Select unchanged.
   */
  of: readonly EntOption[];
  value: string;
  onChange: (value: string) => void;
}

/**
 * Translates between the form and Mantine's Select, which uses null for no choice. An empty text
 * goes in as null and shows the dash; clearing reports null, which comes back as an empty text.
 * Without the second step a null would get into the form's values.
 */
const Finding = ({ label, of: options, value, onChange }: FindingProps) => (
  <Select
    label={label}
    placeholder="—"
    data={options}
    value={value || null}
    onChange={next => onChange(next ?? '')}
    clearable
  />
);
