/*
 * Lets a platform admin keep the settings for a DHIS2 export, map the codes of one code set to
 * data elements, and download a month's figures as an ADX file. One parent component holds what
 * the three cards share: the chosen set and the edits to the connection settings. The mappings
 * card reports upwards whether it holds unsaved work, because the select that would replace it
 * sits in the parent. The export card reads the settings as they stand in the form, so a changed
 * address or unit takes effect in a download before it is saved.
 */
import { Button, Select, TextInput } from '@mantine/core';
import { useEffect, useState } from 'react';
import { apiErrorMessage } from '#core/kit/errors';
import { getFacilityName } from '#core/session/sessionStore';
import { getCurrentUser } from '#core/session/sessionUser';
import { LoadFailed, Oldness } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { useAction } from '#ui/data/useAction';
import { useFacilityClock } from '#ui/data/useFacilityClock';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { useUnsaved } from '#ui/dialogs/unsaved';
import { saveFile } from '#ui/files/saveFile';
import { PageCard } from '#ui/page/PageCard';
import { useEdits } from '#ui/settings/useEdits';
import { isPlatformAdmin } from '#ui/shell/adminNavRules';
import {
  type CodeSetRecord,
  codeSetsService,
  type Dhis2Config,
  type Dhis2Mapping,
} from '../services/codeSetsService';
import type { AdminScope } from '../services/platformAdmins';
import { logCodeSets } from './codeSetLog';
import { addressProblem, reportMonth, typedMapping } from './dhis2Rules';
import { mayEditSet } from './editingRights';
import './code-sets.css';

/** What a national DHIS2 gets of this hospital's diagnoses. */
export function Dhis2Section({ scope }: { scope: AdminScope | undefined }) {
  // A missing user is judged as an empty object, so the rule gets no null. The check stays in this
  // outer component because hooks may not follow an early return: the loads belong to Dhis2Export,
  // which is not mounted for anyone else.
  if (!isPlatformAdmin(getCurrentUser() ?? {}))
    return <p className="crl-cs-note">DHIS2 export is available to Platform Admins only.</p>;
  return <Dhis2Export scope={scope} />;
}

function Dhis2Export({ scope }: { scope: AdminScope | undefined }) {
  const [setId, setSetId] = useState('');
  // Lives here and not in Mappings, since the guard has to be asked before the select swaps that
  // component out.
  const [areMappingsTyped, setMappingsTyped] = useState(false);
  const mappings = useUnsaved(areMappingsTyped);
  const config = useLoaded({ load: codeSetsService.getDhis2Config });
  const edits = useEdits(config.data);
  const sets = useLoaded({ load: codeSetsService.listSets });
  // Empty until the sets have loaded. If a reload no longer has the chosen set among the active
  // ones, set becomes undefined while setId keeps its value: the mappings disappear and the export
  // button is locked.
  const active = (sets.data ?? []).filter(({ status }) => status === 'active');
  const set = active.find(({ _id }) => _id === setId);
  return (
    <div className="crl-cs-stack">
      <div>
        <b>DHIS2 Aggregate Export</b>
        <p className="crl-cs-note">
          Map ICD codes to DHIS2 data element UIDs, then export monthly aggregate morbidity data in ADX format
          for DHIS2 import.
        </p>
      </div>
      <ConnectionSettings config={config} edits={edits} />
      <PageCard title="Code → Data Element mappings">
        <div className="crl-cs-stack">
          {sets.error && !sets.data ? (
            <LoadFailed what="The code sets could not be loaded." error={sets.error} onRetry={sets.reload} />
          ) : (
            <Select
              label="Code set"
              placeholder="Select a code set"
              w={380}
              clearable
              data={active.map(({ _id, name, key, version }) => ({
                value: _id,
                // Two versions of a list may be in force.
                label: `${name} (${key})${
                  active.filter(each => each.key === key).length > 1 ? ` v ${version}` : ''
                }`,
              }))}
              value={setId || null}
              onChange={id => mappings.leave(() => setSetId(id ?? ''))}
            />
          )}
          {set && (
            <Mappings key={set._id} set={set} mayEdit={mayEditSet(scope, set)} onTyped={setMappingsTyped} />
          )}
        </div>
      </PageCard>
      <AdxExport set={set} config={edits.edited} />
    </div>
  );
}

interface ConnectionSettingsProps {
  config: LoadedState<Dhis2Config>;
  /**
   * Taken from the hook itself, so the prop follows when the hook's result changes.
   */
  edits: ReturnType<typeof useEdits<Dhis2Config>>;
}

function ConnectionSettings({ config, edits }: ConnectionSettingsProps) {
  const [note, setNote] = useState('');
  const { edited, saved, dirty, change, keep } = edits;
  // dirty is a number, so a single changed field is enough to count as unsaved.
  useUnsaved(dirty > 0);
  const save = useAction(
    async (sent: Dhis2Config) => {
      setNote('');
      await codeSetsService.saveDhis2Config(sent, saved);
      // Reached only when the service call has succeeded. After a failure the typed values stay in
      // the form as unsaved edits and can be sent again.
      keep(sent);
      setNote('DHIS2 config saved.');
      logCodeSets('DHIS2_CONFIG_SAVED', 'Dhis2Config');
    },
    { done: false, onFailed: error => setNote(apiErrorMessage(error, 'Save failed.')) },
  );
  // Gives the three text boxes the same wiring. The fallback to an empty string keeps each input
  // controlled when there is no value, and all are locked during a save so that the form cannot
  // drift from what was sent.
  const field = (name: 'dhis2Url' | 'username' | 'orgUnitId') => ({
    value: edited?.[name] ?? '',
    disabled: save.busy,
    // The computed key makes a patch of one field: typing in the box from field('username') passes
    // { username: 'dhis2_user' } and says nothing of the other two.
    onChange: (event: { currentTarget: { value: string } }) => change({ [name]: event.currentTarget.value }),
  });
  // Used twice: as the text under the address box and, turned into a boolean, as the lock on the
  // save button.
  const wrong = edited && addressProblem(edited.dhis2Url);
  return (
    <PageCard title="Connection settings">
      {edited ? (
        <div className="crl-cs-stack">
          <Oldness from={config} />
          <div className="crl-cs-fields">
            <TextInput
              label="DHIS2 instance URL"
              type="url"
              placeholder="https://dhis2.example.org/api"
              error={wrong}
              {...field('dhis2Url')}
            />
            <TextInput label="Username" placeholder="dhis2_user" {...field('username')} />
            <TextInput label="Default Org Unit ID" placeholder="Org unit UID" {...field('orgUnitId')} />
          </div>
          <div className="crl-cs-tools">
            {note && <span role="status">{note}</span>}
            <Button size="xs" loading={save.busy} disabled={Boolean(wrong)} onClick={() => save.run(edited)}>
              Save config
            </Button>
          </div>
        </div>
      ) : config.error ? (
        <LoadFailed
          what="The connection settings could not be loaded."
          error={config.error}
          onRetry={config.reload}
        />
      ) : (
        <SkeletonRows />
      )}
    </PageCard>
  );
}

/**
 * Both the blank input row and, through keyof typeof, the list of box names. It is handed to the
 * state as it is, so it must not be mutated; each keystroke spreads it into a new object instead.
 */
const NOTHING_TYPED = { icdCode: '', dataElementUid: '', categoryOptionComboUid: '' };

interface MappingsProps {
  set: CodeSetRecord;
  mayEdit: boolean;
  /** Whether something stands here that is not saved. */
  onTyped: (isTyped: boolean) => void;
}

/**
 * The parent gives this component the set's id as its key. Choosing another set therefore mounts
 * it afresh, and neither typed text nor changed rows of one set can be saved into another.
 */
function Mappings({ set, mayEdit, onTyped }: MappingsProps) {
  // Undefined means untouched, and the loaded list is shown. An empty array is something else:
  // every mapping was removed and that is not saved yet. Tests must therefore compare with
  // undefined and not look at the length.
  const [changed, setChanged] = useState<readonly Dhis2Mapping[]>();
  const [typed, setTyped] = useState(NOTHING_TYPED);
  const [note, setNote] = useState('');
  // Blanks alone do not count, but one letter in one box does, even if the row is not yet a whole
  // mapping.
  const isTyped = changed !== undefined || Object.values(typed).some(text => text.trim());
  useEffect(() => {
    onTyped(isTyped);
    // The cleanup also runs on unmount, so a set that has been left does not keep the parent's
    // flag raised. onTyped should keep its identity between renders, as the state setter passed
    // here does; an inline function would run the effect again on every render.
    return () => onTyped(false);
  }, [isTyped, onTyped]);
  const loaded = useLoaded({
    choice: [set._id],
    load: signal => codeSetsService.getDhis2Mappings(set._id, signal),
  });
  // Falsy as long as the boxes do not make a whole mapping. A whole one is sent along by the save
  // button even if Add was not pressed.
  const last = typedMapping(typed);
  const save = useAction(
    async (mappings: readonly Dhis2Mapping[]) => {
      setNote('');
      await codeSetsService.saveDhis2Mappings(set._id, mappings, loaded.data);
      // The reload comes before changed is cleared. Rows fall back to the loaded list, so clearing
      // first would show the old mappings until the new ones arrive.
      await loaded.reload();
      setChanged(undefined);
      // A whole row went out with the list, so its boxes are emptied. A half-typed one was not
      // sent; it stays in place, still counts as unsaved, and the note mentions it.
      if (last) setTyped(NOTHING_TYPED);
      const isHalfTyped = !last && Object.values(typed).some(text => text.trim());
      setNote(isHalfTyped ? 'Mappings saved, without the unfinished one.' : 'Mappings saved.');
      logCodeSets('DHIS2_MAPPINGS_SAVED', 'CodeSet', set._id);
    },
    { done: false, onFailed: error => setNote(apiErrorMessage(error, 'Save failed.')) },
  );
  // Data wins over an error: when a later reload fails, the table stays, and the failure fills the
  // card only if there is nothing to show. The return stands below the hooks because they must run
  // in the same order on every render.
  if (!loaded.data)
    return loaded.error ? (
      <LoadFailed what="The mappings could not be loaded." error={loaded.error} onRetry={loaded.reload} />
    ) : (
      <p role="status">Loading mappings…</p>
    );
  // Rows are removed by their place in this list and not by code, so of two mappings for the same
  // code only the clicked one goes.
  const rows = changed ?? loaded.data;
  const box = (name: keyof typeof NOTHING_TYPED, label: string, placeholder: string) => (
    <TextInput
      size="xs"
      aria-label={label}
      placeholder={placeholder}
      value={typed[name]}
      disabled={save.busy}
      onChange={event => setTyped({ ...typed, [name]: event.currentTarget.value })}
    />
  );
  const add = () => {
    // Pressing Add with an unfinished row changes nothing and leaves the text in the boxes.
    if (!last) return;
    // Built on rows, so the first addition copies the loaded list: with 3 loaded mappings and no
    // changes yet, changed becomes a list of 4.
    setChanged([...rows, last]);
    setTyped(NOTHING_TYPED);
  };
  return (
    <>
      <Oldness from={loaded} />
      <table className="crl-cs-table" aria-label="Mappings">
        <thead>
          <tr>
            <th>ICD code</th>
            <th>Data element UID</th>
            <th>Cat option combo UID</th>
            {mayEdit && <th aria-label="Actions" />}
          </tr>
        </thead>
        <tbody>
          {rows.map((row, at) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: one code may be mapped twice
            <tr key={at}>
              <th scope="row">{row.icdCode}</th>
              <td>{row.dataElementUid}</td>
              <td>{row.categoryOptionComboUid || '—'}</td>
              {mayEdit && (
                <td>
                  <Button
                    variant="subtle"
                    color="red"
                    size="compact-xs"
                    aria-label={`Remove ${row.icdCode}`}
                    disabled={save.busy}
                    onClick={() => setChanged(rows.filter((_, place) => place !== at))}
                  >
                    Remove
                  </Button>
                </td>
              )}
            </tr>
          ))}
          {mayEdit && (
            <tr>
              <td>{box('icdCode', 'ICD code', 'A09.0')}</td>
              <td>{box('dataElementUid', 'Data element UID', 'dataElementUID')}</td>
              <td>{box('categoryOptionComboUid', 'Cat option combo UID', 'optional')}</td>
              <td>
                <Button variant="default" size="xs" disabled={save.busy} onClick={add}>
                  Add
                </Button>
              </td>
            </tr>
          )}
        </tbody>
      </table>
      <div className="crl-cs-tools">
        {note && <span role="status">{note}</span>}
        {changed && <span>Not saved yet</span>}
        {mayEdit && (
          <Button size="xs" loading={save.busy} onClick={() => save.run(last ? [...rows, last] : rows)}>
            Save mappings
          </Button>
        )}
      </div>
    </>
  );
}

interface AdxExportProps {
  set: CodeSetRecord | undefined;
  /** As it stands in the form, saved or not. */
  config: Dhis2Config | undefined;
}

function AdxExport({ set, config }: AdxExportProps) {
  const [period, setPeriod] = useState('');
  const [note, setNote] = useState('');
  const { day } = useFacilityClock();
  // Falsy until the period is a month. Whether that month is over is measured against the facility
  // clock's day.
  const month = reportMonth(period, day);
  // Blanks alone become an empty string, which is falsy: the unit is then left out of the request,
  // and the page says that the server's own is used.
  const unit = config?.orgUnitId.trim();
  const run = useAction(
    async (codeSetId: string) => {
      setNote('');
      // Spreading a falsy value adds no property, so an empty address or unit is absent from the
      // request and not sent as an empty string.
      const { adx, message } = await codeSetsService.exportDhis2Adx({
        codeSetId,
        period,
        ...(config?.dhis2Url && { dhis2Url: config.dhis2Url }),
        ...(unit && { orgUnitId: unit }),
      });
      // An answer without a file is not an exception and would not reach onFailed, so it is told
      // here.
      if (!adx) return setNote(message || 'The server sent no file.');
      const isSaved = await saveFile({
        name: `dhis2-adx-${period}.xml`,
        content: adx,
        type: 'application/xml',
      });
      // Without a saved file there is neither a note of a download nor a log entry.
      if (!isSaved) return;
      setNote('ADX file downloaded.');
      logCodeSets('DHIS2_ADX_EXPORTED', 'CodeSet', codeSetId);
    },
    { done: false, onFailed: error => setNote(apiErrorMessage(error, 'Export failed.')) },
  );
  // A month still running may be exported under a warning; one to come may not. Entering 202611 on
  // 15 November 2026 shows the alert and leaves the button usable, while on 15 October the button
  // is locked.
  return (
    <PageCard title="Export ADX">
      <div className="crl-cs-stack">
        <p>Generate a DHIS2 ADX XML file from this facility's morbidity data for the selected period.</p>
        <TextInput
          label="Period (YYYYMM)"
          placeholder="202611"
          maxLength={6}
          w={160}
          value={period}
          disabled={run.busy}
          error={period.length === 6 && !month && 'This is not a month.'}
          onChange={event => setPeriod(event.currentTarget.value)}
        />
        {month && (
          <p>
            The figures of <b>{getFacilityName() || 'this facility'}</b> for <b>{month.name}</b>, as{' '}
            {unit ? (
              <>
                organisation unit <b>{unit}</b>
              </>
            ) : (
              'the organisation unit that the server has for it'
            )}
            . What DHIS2 holds of this unit and month is replaced when the file is imported.
          </p>
        )}
        {month && month.state !== 'over' && (
          <p role="alert" className="crl-cs-wrong">
            {month.state === 'running'
              ? `${month.name} is not over: what is still to come is missing in this file.`
              : `${month.name} has not begun yet.`}
          </p>
        )}
        <div className="crl-cs-tools" style={{ justifyContent: 'flex-start' }}>
          <Button
            disabled={
              run.busy ||
              !set ||
              !config ||
              !month ||
              month.state === 'to come' ||
              Boolean(addressProblem(config.dhis2Url))
            }
            onClick={() => set && run.run(set._id)}
          >
            {run.busy ? 'Exporting…' : 'Download ADX'}
          </Button>
          {!set && <span className="crl-cs-note">Choose a code set above.</span>}
          {note && <span role="status">{note}</span>}
        </div>
      </div>
    </PageCard>
  );
}
