/*
 * Runs the department policy over the facilities matching a chosen country, scheme or level, in
 * two passes. The form feeds one run action that takes a dry-run flag, and the stored result
 * drives the table as well as the Apply button. Apply appears once a dry run has found at least
 * one facility, and a change to the form discards that result, so what gets applied is the choice
 * that was tried. Rows open to a line-by-line list of that facility's changes.
 */
import { Alert, Button, Checkbox, Select } from '@mantine/core';
import { useState } from 'react';
import { DEPARTMENT_MODULE_STATES } from '#areas/departments/vocabulary';
import type { DepartmentReconcileReport, DepartmentReconcileResult } from '#core/access/policyRecords';
import { departmentCatalogService } from '#core/access/policyServices';
import { useBannerAction } from '#ui/data/banners';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { PageCard } from '#ui/page/PageCard';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import type { ConsoleViewProps } from '../levels/LevelAuthorityConsole';
import { governedCountries, plural } from '../levels/levelRules';
import { CountrySelect } from '../shared/CountrySelect';
import { reconcileLine } from './departmentRules';

/**
 * A failed facility yields undefined rather than a number, so its cell doesn't claim "0 changes".
 * An empty error string counts as no failure: three rows and '' give 3.
 */
const count = (rows: readonly unknown[], error: string) => (error ? undefined : rows.length);

/**
 * The Created column doubles as the place where a facility's failure is told; the other three
 * counts then have no value.
 */
const columns: Column<DepartmentReconcileReport>[] = [
  {
    id: 'facility',
    title: 'Facility',
    // A facility flagged legacy reads, for example, "North Clinic (no level)".
    value: ({ facilityName, legacy }) => facilityName + (legacy ? ' (no level)' : ''),
  },
  {
    id: 'created',
    title: 'Created',
    // This mixes text and number: either "Failed: …" or the count of created departments.
    value: ({ created, error }) => (error ? `Failed: ${error}` : created.length),
    align: 'left',
  },
  { id: 'linked', title: 'Linked', value: ({ linked, error }) => count(linked, error) },
  { id: 'states', title: 'State changes', value: ({ stateChanges, error }) => count(stateChanges, error) },
  { id: 'conflicts', title: 'Conflicts', value: ({ conflicts, error }) => count(conflicts, error) },
];

/**
 * Starting choice and, through typeof, the type of the form. Empty strings stand for "any" and are
 * left out of the request, while the two flags are always sent.
 */
const NOTHING = {
  countryCode: '',
  schemeCode: '',
  serviceLevel: '',
  legacyMinimum: false,
  legacyCatalogue: false,
};

/**
 * These props are picked from the console's own, so a change of type there reaches this panel too.
 */
type PanelProps = Pick<ConsoleViewProps, 'scope' | 'schemes' | 'countries' | 'setError' | 'setNotice'>;

/** Brings the departments of many facilities in line with the policy: first tried, then applied. */
export function DepartmentReconcilePanel({ scope, schemes, countries, setError, setNotice }: PanelProps) {
  // Level is kept as text because the Select works with strings; it becomes a number when the
  // request is built.
  const [chosen, setChosen] = useState(NOTHING);
  // Undefined until a run has answered, and again after any change to the choice. Its own dryRun
  // flag tells whether it is a preview or an applied run.
  const [result, setResult] = useState<DepartmentReconcileResult>();
  // The facilityId of the one open row. Rows with an error don't open, since their Created cell
  // already tells what went wrong.
  const [openId, setOpenId] = useState<string>();
  const prompt = usePrompt();
  // All form inputs change through here, so none of them can leave an outdated result, and with it
  // an outdated Apply button, on screen.
  const choose = (changes: Partial<typeof NOTHING>) => {
    // Merges into the latest state, so a partial change such as { legacyMinimum: true } keeps the
    // other four values.
    setChosen(before => ({ ...before, ...changes }));
    // What was tried belongs to the former choice.
    setResult(undefined);
  };
  // Shared by both buttons: true tries, false writes. It reads the choice as it stands at that
  // render, and the inputs are disabled while it is busy.
  const run = useBannerAction({ setError, setNotice }, async (dryRun: boolean) => {
    const { countryCode, schemeCode, serviceLevel, legacyMinimum, legacyCatalogue } = chosen;
    // A level alone can't get this far, because its Select needs a scheme. The two checkboxes
    // don't count as a choice either, so a run over everything is refused before the service is
    // called.
    if (!countryCode && !schemeCode) throw new Error('Choose a country or a scheme.');
    // Spreading '' adds no key, so "any" fields are absent rather than sent empty. With country ''
    // , scheme 'A' and level '3' the request holds schemeCode 'A', serviceLevel 3 and the two
    // flags. A level '0' would still be sent, being a non-empty string.
    const found = await departmentCatalogService.reconcile(
      {
        ...(countryCode && { countryCode }),
        ...(schemeCode && { schemeCode }),
        ...(serviceLevel && { serviceLevel: Number(serviceLevel) }),
        legacyMinimum,
        legacyCatalogue,
      },
      { dryRun },
    );
    // Comes before the branch below, so a row opened in the former result is closed whichever way
    // this run ends. When the call throws, this isn't reached and the former result stays.
    setOpenId(undefined);
    // Done all the same, though nobody told what came of it.
    if (!dryRun && found.facilities === 0) {
      // Showing a report of zero facilities would read as if nothing had been done, so the card is
      // dropped and only a short message is returned.
      setResult(undefined);
      return 'Applied.';
    }
    // After an applied run this replaces the preview, and Apply goes away because the new result
    // isn't a dry run.
    setResult(found);
    // A dry run returns no message; the result card below already says that nothing was written.
    if (dryRun) return undefined;
    const { created, linked, stateChanges } = found;
    return `Applied: ${created} created, ${linked} linked, ${stateChanges} state changes.`;
  });
  // Takes the number of facilities from the dry run, so the question names what the user has just
  // seen.
  const apply = async (facilities: number) => {
    const agreed = await prompt.confirm({
      title: `Apply to ${facilities} ${plural(facilities, 'facility', 'facilities')}?`,
      message: 'This creates and switches departments as shown.',
      confirmLabel: 'Apply',
    });
    // Declining leaves the dry run's result in place, so Apply can be pressed again without a new
    // trial.
    if (agreed) await run.run(false);
  };
  // Levels belong to a scheme. With none chosen the list is empty, and choosing another scheme
  // also clears the level, because its value might not exist there or might mean something else.
  const levels = schemes.find(({ schemeCode }) => schemeCode === chosen.schemeCode)?.levels ?? [];
  return (
    <>
      <PageCard title="Reconcile">
        <div className="la-stack">
          <p className="la-note">
            Brings existing facilities' departments in line with the policy: links departments to templates,
            creates what a level includes, and switches off what it no longer allows (read-only while patients
            remain). Always run a dry run first.
          </p>
          <div className="la-row">
            <CountrySelect
              label="Country"
              empty="Any country"
              countries={governedCountries(countries, scope)}
              disabled={run.busy}
              value={chosen.countryCode}
              onChange={countryCode => choose({ countryCode })}
            />
            <Select
              label="Scheme"
              w={280}
              data={[
                { value: '', label: 'Any scheme' },
                ...schemes.map(({ schemeCode, name }) => ({ value: schemeCode, label: name })),
              ]}
              allowDeselect={false}
              disabled={run.busy}
              value={chosen.schemeCode}
              onChange={code => choose({ schemeCode: code ?? '', serviceLevel: '' })}
            />
            <Select
              label="Level"
              w={230}
              data={[
                { value: '', label: 'Any level' },
                ...levels.map(({ levelValue, levelCode, label }) => ({
                  value: String(levelValue),
                  label: `${levelCode} — ${label}`,
                })),
              ]}
              allowDeselect={false}
              disabled={run.busy || !chosen.schemeCode}
              value={chosen.serviceLevel}
              onChange={level => choose({ serviceLevel: level ?? '' })}
            />
          </div>
          <Checkbox
            label="No-level facilities with no departments get General (+ Emergency for hospitals)"
            disabled={run.busy}
            checked={chosen.legacyMinimum}
            onChange={event => choose({ legacyMinimum: event.currentTarget.checked })}
          />
          <Checkbox
            label="No-level clinics and hospitals get every other department, switched off"
            disabled={run.busy}
            checked={chosen.legacyCatalogue}
            onChange={event => choose({ legacyCatalogue: event.currentTarget.checked })}
          />
          <div className="la-buttons">
            <Button variant="light" disabled={run.busy} onClick={() => void run.run(true)}>
              {run.busy ? 'Running…' : 'Dry run'}
            </Button>
            {result?.dryRun && result.facilities > 0 && (
              <Button disabled={run.busy} onClick={() => void apply(result.facilities)}>
                Apply
              </Button>
            )}
          </div>
        </div>
      </PageCard>
      {result && (
        <PageCard title="What it comes to" flush>
          <Alert color={result.dryRun ? 'blue' : 'green'} m="md" role="status">
            {result.dryRun ? 'Dry run — nothing was written. ' : 'Applied. '}
            {reconcileLine(result)}
          </Alert>
          <DataTable
            label="Facilities"
            rows={result.reports}
            columns={columns}
            rowKey={row => row.facilityId}
            openKey={openId}
            openLabel=""
            onOpen={({ facilityId, error }) =>
              !error && setOpenId(open => (open === facilityId ? undefined : facilityId))
            }
            below={row => row.facilityId === openId && <Details of={row} />}
            empty="No facility fits this choice."
          />
        </PageCard>
      )}
    </>
  );
}

/**
 * Flattens the four kinds of change into one list, in a fixed order: + created, ~ linked, ⇄ state
 * changed, ! conflict.
 */
function Details({ of: { created, linked, stateChanges, conflicts } }: { of: DepartmentReconcileReport }) {
  const state = (code: string) => DEPARTMENT_MODULE_STATES.label(code);
  // Each line's text is also its React key below, so the text has to tell the lines of one
  // facility apart.
  const lines = [
    ...created.map(each => `+ ${each.name} → ${state(each.state)}`),
    ...linked.map(
      each =>
        `~ “${each.name}” linked to ${each.templateCode} (by ${each.matchedBy === 'name' ? 'name' : 'specialty'})`,
    ),
    ...stateChanges.map(each => `⇄ ${each.name}: ${state(each.from)} → ${state(each.to)} — ${each.reason}`),
    ...conflicts.map(each => `! ${each.templateCode}: ${each.reason}`),
  ];
  // Reached when all four lists are empty, so an opened row doesn't unfold to a blank space.
  if (lines.length === 0) return <p>Nothing to change.</p>;
  return (
    <ul className="la-details">
      {lines.map(line => (
        <li key={line}>{line}</li>
      ))}
    </ul>
  );
}
