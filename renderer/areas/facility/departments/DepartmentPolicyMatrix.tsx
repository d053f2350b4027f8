/*
 * Shows which departments each tier, or each level of a chosen scheme, may run, and lets those
 * with the right change it. Changes wait in a map keyed by cell, laid over the saved policy when
 * the matrix is drawn, and nothing is sent until they are saved together. Saving goes through a
 * check of the reason, then a confirmation, then the request; the answer replaces the loaded
 * policy on screen. The chosen facility type and scheme decide what is loaded, which columns stand
 * there and who may edit.
 */
import { Button, Select, TextInput } from '@mantine/core';
import { useState } from 'react';
import { departmentPolicyOf } from '#core/access/policyRecords';
import { departmentCatalogService } from '#core/access/policyServices';
import { useBannerAction, useBannerLoad } from '#ui/data/banners';
import { Loaded } from '#ui/data/Loaded';
import { mayLeave, useUnsaved } from '#ui/dialogs/unsaved';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { PageCard } from '#ui/page/PageCard';
import type { ConsoleViewProps } from '../levels/LevelAuthorityConsole';
import { governsCountry, plural } from '../levels/levelRules';
import { LastChange } from '../shared/LastChange';
import { PolicyMatrix } from '../shared/PolicyMatrix';
import { useWritten } from '../shared/useWritten';
import { CANONICAL_TIERS, DEPARTMENT_POLICY_FACILITY_TYPES } from '../vocabulary';
import {
  cellKey,
  neededReason,
  type PolicyColumn,
  policyCells,
  savedCell,
  withCell,
} from './departmentRules';

/**
 * One shared empty map for every reset. It is never changed: each edit puts another map in its
 * place.
 */
const NONE: ReadonlyMap<string, string> = new Map();
/**
 * For the defaults a column's key is the tier itself; with a scheme the key is the level and the
 * tier is kept apart.
 */
const TIERS: PolicyColumn[] = CANONICAL_TIERS.codes.map(code => ({
  key: Number(code),
  title: `T${code}`,
  hint: `Tier ${code}`,
  tier: Number(code),
}));

type PanelProps = Pick<ConsoleViewProps, 'scope' | 'schemes' | 'setError' | 'setNotice'>;

/** Which departments each tier, or each level of one scheme, may run. */
export function DepartmentPolicyMatrix({ scope, schemes, setError, setNotice }: PanelProps) {
  const [organizationType, setType] = useState('clinic');
  const [schemeCode, setScheme] = useState('');
  // Holds the cells that were changed but not saved. An empty string is a value here too: it
  // stands for the default.
  const [pending, setPending] = useState(NONE);
  const [reason, setReason] = useState('');
  const prompt = usePrompt();
  // Asks before the page is left, as long as a change waits.
  useUnsaved(pending.size > 0);
  const chosen = { organizationType, scheme: schemeCode };
  const loaded = useBannerLoad(setError, {
    view: [organizationType, schemeCode],
    load: () => departmentCatalogService.getPolicy(organizationType),
  });
  // Holds the policy that a save answered with, read the same way as a loaded one. While it is
  // there it goes before what was loaded.
  const [policyNow, written] = useWritten(loaded, departmentPolicyOf);
  const scheme = schemes.find(each => each.schemeCode === schemeCode);
  // Tier defaults touch every country, so they need the global right. A scheme can also be changed
  // by whoever governs its country; one without a country is left to global administrators.
  const mayEdit = scope.global || (scheme?.countryCode ? governsCountry(scope, scheme.countryCode) : false);
  // A level without a value or a tier counts as 0. The key tells levels apart, while the tier says
  // which default a level falls back on.
  const columns: PolicyColumn[] = scheme
    ? scheme.levels.map(({ levelValue = 0, levelCode, label, canonicalTier = 0 }) => ({
        key: levelValue,
        title: levelCode,
        hint: `${label} (tier ${canonicalTier})`,
        tier: canonicalTier,
      }))
    : TIERS;
  const count = pending.size;
  const changes = `${count} ${plural(count, 'change')}`;

  const save = useBannerAction({ setError, setNotice }, async (why: string) => {
    // Taken from the pending map before it is cleared below.
    const cells = policyCells(pending, chosen);
    const answer = schemeCode
      ? await departmentCatalogService.setSchemePolicy(schemeCode, cells, why)
      : await departmentCatalogService.setTierPolicy(cells, why);
    // Reached only when the request succeeded. If it fails, the changes and the reason stay for
    // another try.
    setPending(NONE);
    setReason('');
    // Not waited for, so the notice doesn't depend on it.
    void written(answer);
    // The count is the one from the render that started the save, so it is still right after the
    // map was emptied: 3 changes read as 3, not 0.
    return `${count} policy ${plural(count, 'change')} saved; affected facilities were updated.`;
  });
  // The reason is checked before the question is asked, so nobody confirms a save that would then
  // be refused for want of one.
  const ask = async () => {
    let why: string;
    try {
      why = neededReason(reason);
    } catch (error) {
      // Only a missing or unfit reason lands here. It is shown as a banner and the changes stay as
      // they are.
      return setError((error as Error).message);
    }
    const agreed = await prompt.confirm({
      title: `Save ${changes}?`,
      message: 'Facilities affected are updated straight away.',
      confirmLabel: 'Save changes',
    });
    // The reason checked above is passed on, not read again, so typing during the question doesn't
    // alter what is sent.
    if (agreed) await save.run(why);
  };
  // Makes the handler for either select. Cells are keyed by department and column without the type
  // or scheme, so changes left waiting would land on another policy; that is why they are dropped
  // once leaving is agreed. A refusal leaves both the choice and the changes alone.
  const choose = (set: (value: string) => void) => async (value: string | null) => {
    if (!(await mayLeave())) return;
    set(value ?? '');
    setPending(NONE);
  };

  return (
    <PageCard title="Policy matrix" flush>
      <div className="la-stack la-padded">
        <p className="la-note">
          Which departments each level includes (I), offers to switch on (O) or keeps above level (–).
          {schemeCode
            ? ' Scheme overrides replace the tier default for that level; “Default” removes the override.'
            : ' Tier defaults apply to every country.'}{' '}
          A change that would switch off a department that still has patients is refused.
        </p>
        {!mayEdit && (
          <p role="note">
            <b>
              {schemeCode
                ? 'This scheme belongs to a country you do not govern.'
                : 'Tier defaults apply to every country, so only a global Platform Admin can change them.'}{' '}
              You can view it here.
            </b>
          </p>
        )}
        <div className="la-row">
          <Select
            label="Facility type"
            data={DEPARTMENT_POLICY_FACILITY_TYPES.options}
            allowDeselect={false}
            disabled={save.busy}
            value={organizationType}
            onChange={choose(setType)}
          />
          <Select
            label="Scheme"
            w={330}
            data={[
              { value: '', label: 'Tier defaults (all countries)' },
              ...schemes.map(each => ({ value: each.schemeCode, label: `${each.name} overrides` })),
            ]}
            allowDeselect={false}
            disabled={save.busy}
            value={schemeCode}
            onChange={choose(setScheme)}
          />
        </div>
        <LastChange of={(policyNow ?? loaded.data)?.lastChange(schemeCode)} />
      </div>
      <Loaded from={loaded} failed="The department policy could not be loaded.">
        {found => {
          // The answer to a save is newer than what was loaded, so it goes first.
          const policy = policyNow ?? found;
          return (
            <PolicyMatrix
              label="Departments by level"
              kind="Department"
              columns={columns}
              rows={policy.templates
                .filter(({ isActive }) => isActive)
                .map(({ code, name }) => ({
                  key: code,
                  name,
                  // Works out one cell from three layers: the waiting change, the saved value and
                  // the tier's default.
                  mark: (column: PolicyColumn) => {
                    const cell = cellKey(code, column.key);
                    const before = savedCell(policy, chosen, code, column);
                    // Only a cell without a waiting change falls back on the saved value. A change
                    // to an empty string is kept, so an override can be taken away.
                    const value = pending.get(cell) ?? before;
                    // For a level of tier 2 this is the default of tier 2. It is what applies when
                    // the cell's own value is empty, and the title then reads "default (…)".
                    const usual = policy.atTier(code, column.tier);
                    return {
                      label: `${name} at ${column.hint}`,
                      title: value || `default (${usual})`,
                      value,
                      usual: schemeCode ? usual : undefined,
                      isChanged: pending.has(cell),
                      // The rows of another type stay in sight while these load.
                      disabled: !mayEdit || loaded.former || save.busy,
                      // Builds on the latest map and not on the one that was drawn, so quick
                      // changes in a row don't undo each other. The saved value goes along with
                      // the new one.
                      onChange: next =>
                        setPending(all => withCell(all, cell, { value: next, saved: before })),
                    };
                  },
                }))}
            />
          );
        }}
      </Loaded>
      {count > 0 && (
        <div className="la-savebar">
          <b role="status">
            {count} unsaved {plural(count, 'change')}
          </b>
          <TextInput
            aria-label="Reason"
            placeholder="Reason (recorded in the audit log)"
            value={reason}
            onChange={event => setReason(event.currentTarget.value)}
          />
          <Button disabled={save.busy} onClick={() => void ask()}>
            {save.busy ? 'Saving…' : 'Save changes'}
          </Button>
          <Button variant="default" disabled={save.busy} onClick={() => setPending(NONE)}>
            Discard
          </Button>
        </div>
      )}
    </PageCard>
  );
}
