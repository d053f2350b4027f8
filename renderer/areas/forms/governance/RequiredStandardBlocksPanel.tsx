/*
 * Lets an authority choose, country by country, which standard blocks a form must carry at each
 * point of care. The outer panel offers the countries within the authority's scope and mounts the
 * table for the chosen one. The table loads that country's policy, keeps at most one row in edit,
 * and sends a save or a reset for that single point. The answer to either request replaces the
 * policy shown, and the policy is loaded again if the answer can't be read. An authority with
 * global scope also gets the list of block versions below.
 */
import { Button, Checkbox, Select } from '@mantine/core';
import { useMemo, useState } from 'react';
import { type Banners, useBannerAction, useBannerLoad } from '#ui/data/banners';
import { Loaded } from '#ui/data/Loaded';
import { useAnswered } from '#ui/data/useAnswered';
import { PageCard } from '#ui/page/PageCard';
import { CellLines } from '#ui/table/CellLines';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { customFormsErrorText, customFormsService } from '../services/customFormsService';
import { type BlockPolicyPoint, blockPolicyOf } from '../services/formGovernance';
import { canReset, EVERY_COUNTRY, isSameSet, setBy } from './governanceRules';
import { StandardBlockVersionsPanel } from './StandardBlockVersionsPanel';
import './governance.css';

/** Which countries an authority governs. */
export interface LevelAuthorityScope {
  /**
   * Opens every country, the default list and the block versions; the list of countries below then
   * no longer limits anything.
   */
  global: boolean;
  countries: readonly string[];
}

interface RequiredStandardBlocksPanelProps extends Banners {
  scope: LevelAuthorityScope;
  countries: readonly { code: string; name: string }[];
}

const describe = customFormsErrorText;

/** Which questions every facility must ask, wherever it builds a form. */
export function RequiredStandardBlocksPanel(props: RequiredStandardBlocksPanelProps) {
  // The default list comes first among the choices, and only for global scope. With scope
  // countries ["KE"] and not global, a list of KE and UG leaves just KE.
  const { scope, countries, setError, setNotice } = props;
  const choices = [
    ...(scope.global ? [{ value: EVERY_COUNTRY, label: 'Every country (default)' }] : []),
    ...countries
      .filter(({ code }) => scope.global || scope.countries.includes(code))
      .map(({ code, name }) => ({ value: code, label: `${name} (${code})` })),
  ];
  const [picked, setPicked] = useState<string>();
  // Until something is picked the first choice stands: the default list for global scope,
  // otherwise the first country governed. With no choices at all this is undefined, and no table
  // is drawn.
  const country = picked ?? choices[0]?.value;
  // The country is the key of Points, so another choice mounts it anew. Without that, an edit
  // begun for one country would stay open and could be saved for the next.
  return (
    <div className="fg-stack">
      <PageCard title="Required standard blocks" flush>
        <div className="fg-stack" style={{ padding: '12px 16px' }}>
          <p className="fg-note">
            A facility's custom form placed at one of these points must carry the listed blocks before it can
            be published. Facilities cannot loosen this; they add the block in one click.
          </p>
          <Select
            label="Country"
            w={280}
            searchable
            allowDeselect={false}
            data={choices}
            value={country ?? null}
            onChange={code => setPicked(code ?? undefined)}
          />
        </div>
        {country && <Points key={country} country={country} setError={setError} setNotice={setNotice} />}
      </PageCard>
      {scope.global && <StandardBlockVersionsPanel setError={setError} setNotice={setNotice} />}
    </div>
  );
}

/**
 * The points of care of one country, with the blocks each requires and the editor below the row
 * being changed.
 */
function Points({ country, setError, setNotice }: Banners & { country: string }) {
  // The ticks of the one open row, not yet saved; undefined when no row is open. The policy itself
  // stays untouched until the server has answered.
  const [edited, setEdited] = useState<{ touchpoint: string; blocks: readonly string[] }>();
  const loaded = useBannerLoad(setError, {
    choice: [country],
    load: () => customFormsService.blockPolicy(country),
    describe,
  });
  const [policy, answered] = useAnswered(loaded);
  // A code that the policy doesn't list is shown as it is, so no required block drops out of the
  // text.
  const nameOf = (code: string) => policy?.blocks.find(block => block.code === code)?.name ?? code;
  const names = (blocks: readonly string[]) => blocks.map(nameOf).join(', ');
  /** The answer is the new policy; without one it is read anew. */
  const take = async (answer: unknown) => {
    // Closes whichever editor is open, even when the reset was for another row. This runs only
    // after the request has succeeded: a failed one throws before take is called, and the ticks
    // stay as they were.
    setEdited(undefined);
    try {
      answered(blockPolicyOf(answer));
    } catch {
      // The change has been saved by now, so an unreadable answer must not be reported as a failed
      // save; loading the policy again shows the outcome instead.
      await loaded.reload();
    }
  };
  const save = useBannerAction(
    { setError, setNotice },
    async ({ touchpoint, label }: BlockPolicyPoint, blocks: readonly string[]) => {
      await take(await customFormsService.setBlockPolicy(country, touchpoint, blocks));
      // Saving the default list affects just the countries without a list of their own, and the
      // notice says so. An empty choice is allowed and reads "no blocks".
      const where = country === EVERY_COUNTRY ? 'in every country without its own list' : `in ${country}`;
      return `Saved: ${label} now requires ${names(blocks) || 'no blocks'} ${where}.`;
    },
    { describe },
  );
  const reset = useBannerAction(
    { setError, setNotice },
    async ({ touchpoint, label }: BlockPolicyPoint) => {
      await take(await customFormsService.clearBlockPolicy(country, touchpoint));
      // What a reset falls back to depends on the level: a country returns to the every-country
      // list, and that list returns to the built-in one.
      return `${label}: back to the ${country === EVERY_COUNTRY ? 'built-in' : 'every-country'} list.`;
    },
    { describe },
  );
  // While either request runs, Edit and Reset are disabled on all rows, so that two answers can't
  // overtake each other and leave the older policy on show.
  const isBusy = save.busy || reset.busy;
  const columns = useMemo<Column<BlockPolicyPoint>[]>(() => {
    // Repeats the lookup inside the memo, so that it depends on policy and country alone; the
    // function above is a new one at each render and would make the memo useless.
    const named = (blocks: readonly string[]) =>
      blocks.map(code => policy?.blocks.find(block => block.code === code)?.name ?? code).join(', ');
    return [
      {
        id: 'point',
        title: 'Where the form sits',
        value: row => row.label,
        cell: ({ label, module, touchpoint }) => (
          <CellLines>
            <b>{label}</b>
            <small>
              {module} · {touchpoint}
            </small>
          </CellLines>
        ),
      },
      {
        id: 'blocks',
        title: 'Required blocks',
        // The blocks in force, whether set for this country or inherited. Suggested blocks are
        // shown in the cell as a hint and are not part of this value.
        value: row => named(row.effective),
        cell: ({ effective, suggested }) => (
          <CellLines>
            {named(effective) || 'None'}
            {suggested.length > 0 && <small>Suggested to facilities: {named(suggested)}</small>}
          </CellLines>
        ),
      },
      { id: 'setBy', title: 'Set by', value: row => setBy(row, country) },
    ];
  }, [policy, country]);
  return (
    <Loaded from={loaded} failed="The required blocks could not be loaded.">
      {found => {
        // The policy from the latest answer goes before the one handed in by the loader.
        const { touchpoints, blocks } = policy ?? found;
        return (
          <DataTable
            label="Points of care"
            rows={touchpoints}
            columns={columns}
            rowKey={row => row.touchpoint}
            people
            openKey={edited?.touchpoint}
            next={row => ({
              label: 'Edit',
              disabled: isBusy,
              // Starts from the blocks in force, so an inherited list can be adjusted instead of
              // being ticked from nothing. Save stays disabled until the set differs from it.
              onClick: () => setEdited({ touchpoint: row.touchpoint, blocks: row.effective }),
            })}
            actions={row => [
              canReset(row, country) && {
                label: 'Reset',
                disabled: isBusy,
                onClick: () => void reset.run(row),
              },
            ]}
            below={row =>
              row.touchpoint === edited?.touchpoint && (
                <div className="fg-stack">
                  <div className="fg-checks">
                    {blocks.map(({ code, name }) => (
                      <Checkbox
                        key={code}
                        label={name}
                        checked={edited.blocks.includes(code)}
                        onChange={event => {
                          const isOn = event.currentTarget.checked;
                          // Rebuilt from the policy's own order, so the order of clicking leaves
                          // no trace. With blocks A, B, C and C ticked, ticking A gives true for
                          // A, false for B and true for C: the result is A, C.
                          const chosen = blocks
                            .map(block => block.code)
                            .filter(each => (each === code ? isOn : edited.blocks.includes(each)));
                          setEdited({ ...edited, blocks: chosen });
                        }}
                      />
                    ))}
                  </div>
                  <div className="fg-row">
                    <Button
                      loading={save.busy}
                      disabled={isSameSet(edited.blocks, row.effective)}
                      onClick={() => void save.run(row, edited.blocks)}
                    >
                      Save
                    </Button>
                    <Button variant="default" disabled={save.busy} onClick={() => setEdited(undefined)}>
                      Cancel
                    </Button>
                  </div>
                </div>
              )
            }
          />
        );
      }}
    </Loaded>
  );
}
