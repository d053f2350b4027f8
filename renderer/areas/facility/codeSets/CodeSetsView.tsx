/*
 * Shows the code sets as a list of rows with the open one's details beside it, and swaps the whole
 * view for the form of a new set while one is being added. The id of the open set is kept through
 * useKept, and the row to show is found by that id on each render. Choosing another row first asks
 * whether unsaved work may be left.
 */
import { Button } from '@mantine/core';
import { IconPlus } from '@tabler/icons-react';
import { useState } from 'react';
import { Loaded } from '#ui/data/Loaded';
import { useKept } from '#ui/data/useKept';
import { useLoaded } from '#ui/data/useLoaded';
import { mayLeave } from '#ui/dialogs/unsaved';
import { PageCard } from '#ui/page/PageCard';
import { Row, Rows } from '#ui/page/Rows';
import { codeSetsService } from '../services/codeSetsService';
import type { AdminScope } from '../services/platformAdmins';
import { CODE_SET_STATUS_LABELS, type CountryRecord } from '../vocabulary';
import { CodeSetDetails } from './CodeSetDetails';
import { describeCodeSet } from './codeSetRules';
import { mayEditSet } from './editingRights';
import { NewCodeSet } from './NewCodeSet';
import './code-sets.css';

interface CodeSetsViewProps {
  /** What whoever looks governs; others read. */
  scope?: AdminScope;
  countries: readonly CountryRecord[];
}

/** The lists of diagnosis codes at the left, one of them open. */
export function CodeSetsView({ scope, countries }: CodeSetsViewProps) {
  // The empty string means that nothing was chosen yet; otherwise this is the id of a set.
  const [chosen, setChosen] = useKept('code sets open', '');
  const [isNew, setNew] = useState(false);
  const sets = useLoaded({ load: codeSetsService.listSets, changes: ['codeSets'] });
  // Without a scope, or with one that is neither global nor names a country, the New button is not
  // shown.
  const mayAdd = scope !== undefined && (scope.global || scope.countries.length > 0);

  // Until the list is loaded this is empty, so first is undefined and no choice is kept too early.
  const all = sets.data ?? [];
  // The first draft wins over the order of the list: of an active, a draft and a retired set, the
  // draft opens.
  const first = all.find(({ status }) => status === 'draft') ?? all[0];
  // It stays open when it is a draft no more.
  if (first && !chosen) setChosen(first._id);

  if (isNew && scope)
    return (
      <NewCodeSet
        scope={scope}
        countries={countries}
        onClose={async id => {
          // The reload starts before the choice changes, and its promise is awaited below while
          // the form still stands. Closing without an id does not wait.
          const listed = sets.reload();
          if (id) {
            setChosen(id);
            // Before the list has it, another one would stand there.
            await listed;
          }
          setNew(false);
        }}
      />
    );
  return (
    <Loaded from={sets} failed="The code sets could not be loaded.">
      {all => {
        // A kept id may belong to a set that is no longer listed; the first one then stands in,
        // and the kept id is not overwritten.
        const open = all.find(({ _id }) => _id === chosen) ?? first;
        return (
          <div className="crl-cs-work">
            <PageCard
              title="Code sets"
              count={all.length}
              flush
              tools={
                mayAdd && (
                  <Button
                    variant="subtle"
                    size="compact-sm"
                    leftSection={<IconPlus size={14} />}
                    onClick={() => setNew(true)}
                  >
                    New
                  </Button>
                )
              }
            >
              <Rows label="Code sets" rows={all}>
                {set => (
                  <Row
                    key={set._id}
                    title={set.name}
                    detail={describeCodeSet(set).replace(/ v (\S+)$/, ' v\u00a0$1')}
                    open={set._id === open?._id}
                    done={set.status === 'retired'}
                    onOpen={async () => {
                      // A refusal leaves the choice as it was, so the details stay mounted with
                      // what was typed.
                      if (await mayLeave()) setChosen(set._id);
                    }}
                  >
                    <CODE_SET_STATUS_LABELS.Badge of={set.status} />
                  </Row>
                )}
              </Rows>
            </PageCard>
            {open && (
              <CodeSetDetails
                key={open._id}
                set={open}
                all={all}
                mayEdit={mayEditSet(scope, open)}
                reload={sets}
              />
            )}
          </div>
        );
      }}
    </Loaded>
  );
}
