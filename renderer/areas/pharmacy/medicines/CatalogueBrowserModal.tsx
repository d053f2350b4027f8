/*
 * Lets the user browse the platform's catalogue by group, search and page, and add either the
 * ticked medicines or a whole group to the facility's list. Group, search, page and the
 * common-only switch together form one query, and a change in it loads other entries. Ticks are
 * kept outside that query, so they last while the user moves between pages and groups. Both ways
 * of adding run through the same action, which words the result and then follows the shared list
 * change.
 */
import { Button, Checkbox, Group, Text, UnstyledButton } from '@mantine/core';
import { useDebouncedValue } from '@mantine/hooks';
import { useState } from 'react';
import { counted } from '#core/display/counts';
import { unparted } from '#core/display/measures';
import { asText, type Fields, idOf } from '#core/kit/answers';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { SearchBox } from '#ui/page/Toolbar';
import { ShortPager } from '#ui/table/ShortPager';
import { type AddedDrugs, pharmacyService } from '../services/pharmacyService';
import { type CatalogueGroup, catalogueGroupsOf, groupNameOf } from './catalogueGroups';
import { endsWith, type ListChange } from './listChange';
import { medicineCount, medicineDisplayName } from './medicineList';

/**
 * Used for the request and for the pager alike; if the two differed, the pager would count pages
 * wrongly.
 */
const SIZE = 50;

/**
 * Parts that don't apply become false and are filtered out before joining, so 3 added with none
 * skipped and no cap gives the first part alone. The asked number is used only when the answer has
 * no added count.
 */
function addedText({ added, skipped = 0, capped }: AddedDrugs, asked: number): string {
  return [
    `${medicineCount(added ?? asked)} added`,
    skipped > 0 && `${counted(skipped, 'was', 'were')} already on your list`,
    capped && 'more matched than can be added at once: add again for the rest',
  ]
    .filter(Boolean)
    .join(', ');
}

/** Picks medicines, or a whole group of them, from the platform's catalogue. */
export function CatalogueBrowserModal({ coreOnly, ...change }: ListChange & { coreOnly: boolean }) {
  // The prop sets only the starting state; the checkbox can change it afterwards.
  const [isCore, setIsCore] = useState(coreOnly);
  // An empty code means all medicines.
  const [group, setGroup] = useState('');
  // Code of the one top group whose children are shown, or empty when all are folded.
  const [expanded, setExpanded] = useState('');
  const [typed, setTyped] = useState('');
  const [page, setPage] = useState(1);
  // Ids from any page or group. Nothing here clears them when the view changes, so the count in
  // the status line can exceed what is ticked on the current page.
  const [ticked, setTicked] = useState<ReadonlySet<string>>(new Set());
  // Trimmed before the delay, so a space at the end starts no new search. The value follows once
  // typing has paused for 300 ms.
  const [search] = useDebouncedValue(typed.trim(), 300);
  const prompt = usePrompt();

  // Query parameters carry the text 'true', while the body sent by addAll carries a boolean.
  const core = isCore ? { core: 'true' } : {};
  // The groups depend on the common-only switch but not on search or page, so they are loaded
  // apart from the entries.
  const groups = useLoaded({
    choice: [isCore],
    load: async signal => catalogueGroupsOf(await pharmacyService.getDrugCatalogueGroups(core, signal)),
  });
  // Empty search and group are left out altogether rather than sent as empty text.
  const query = { page, limit: SIZE, ...(search && { search }), ...(group && { group }), ...core };
  // The query object is new on each render, so its JSON text serves as the key: equal queries give
  // equal keys. The entries count as behind while the typed text has not yet reached the delayed
  // search.
  const entries = useLoaded({
    view: [JSON.stringify(query)],
    behind: typed.trim() !== search,
    load: signal => pharmacyService.getDrugCatalogue(query, signal),
  });
  // Falls back to the number of rows on this page when the answer has no total, and to 0 before
  // there is an answer.
  const total = entries.data?.total ?? entries.data?.rows.length ?? 0;
  const groupName = group && groupNameOf(groups.data ?? [], group);
  // Words for the current narrowing, such as "common · " followed by the group's name, or empty
  // when neither applies.
  const scope = [isCore && 'common', groupName].filter(Boolean).join(' · ');

  // The choice is either a list of catalogue ids or a group and core filter; the count is what the
  // message falls back on.
  const adding = useAction(
    async (choice: Fields, count: number) =>
      addedText(await pharmacyService.addFacilityDrugsFromCatalogue(choice), count),
    { ...endsWith(change), done: text => text, failed: 'Could not add the medicines' },
  );
  // Asks first, because this can add far more medicines than are visible on the page.
  const addAll = async () => {
    const isSure = await prompt.confirm({
      title: `Add all ${total.toLocaleString('en')} ${scope} medicines to your list?`,
      message: 'Those already on it are skipped. You can remove any later.',
      confirmLabel: `Yes, add ${total.toLocaleString('en')}`,
      cancelLabel: 'Cancel',
    });
    // Sends the filter instead of ids, so the ticks play no part here. The button for this shows
    // only with a scope, so the filter is not meant to be empty.
    if (isSure) await adding.run({ ...(group && { group }), ...(isCore && { core: true }) }, total);
  };
  // Choosing a top group also opens it, and choosing it again folds it while it stays chosen. A
  // child group leaves the open one as it is, so its siblings remain in view.
  const chooseGroup = (code: string, isTop: boolean) => {
    setGroup(code);
    setPage(1);
    if (isTop) setExpanded(code === expanded ? '' : code);
  };
  const tick = (ids: readonly string[], on: boolean) => {
    // Works on a copy, since React notices a new set but not a change inside the old one. Ids from
    // other pages are carried over.
    const next = new Set(ticked);
    for (const id of ids) {
      if (on) next.add(id);
      else next.delete(id);
    }
    setTicked(next);
  };
  // Wraps a setter so that the list also goes back to page 1; otherwise page 3 could be asked for
  // when the narrower result has only one. The comma in the type parameter keeps it from being
  // read as a JSX tag.
  const restart =
    <Value,>(set: (value: Value) => void) =>
    (value: Value) => {
      set(value);
      setPage(1);
    };
  // Not offered during a search, because the request for a whole scope carries no search text, nor
  // for the entire catalogue, where the scope is empty.
  const offersAll = !search && scope !== '' && total > 0;

  return (
    <Dialog
      title="Add from the Velto catalogue"
      sub="Generic medicines with strength, form and ATC code. Pick what your facility uses; they are added to your own list as Formulary."
      size={980}
      onClose={change.onClose}
      unsaved={ticked.size > 0}
      busy={adding.busy}
      foot={leave => (
        <>
          {offersAll && (
            <Button variant="default" mr="auto" onClick={addAll} disabled={adding.busy}>
              Add all {total.toLocaleString('en')} {scope}
            </Button>
          )}
          <Button variant="default" onClick={leave} disabled={adding.busy}>
            Cancel
          </Button>
          <Button
            loading={adding.busy}
            disabled={ticked.size === 0}
            onClick={() => adding.run({ catalogueIds: [...ticked] }, ticked.size)}
          >
            {ticked.size > 0 ? `Add ${ticked.size} to our list` : 'Add to our list'}
          </Button>
        </>
      )}
    >
      <ActionError of={adding} />
      <Group gap="md" mb="sm">
        <SearchBox
          value={typed}
          onChange={restart(setTyped)}
          placeholder="Search: name, strength, form or ATC (e.g. amox 500)"
          width={400}
        />
        <Checkbox
          label="Common medicines only"
          checked={isCore}
          onChange={event => restart(setIsCore)(event.currentTarget.checked)}
        />
        <Text size="sm" c="gray.7" ml="auto" role="status">
          {entries.loading || entries.refreshing ? 'Loading…' : medicineCount(total)}
          {groupName && ` in ${groupName}`}
          {ticked.size > 0 && ` · ${ticked.size} selected`}
        </Text>
      </Group>
      <div className="mm-catalogue">
        <Loaded from={groups} failed="The groups could not be loaded.">
          {all => <Groups all={all} chosen={group} expanded={expanded} onChoose={chooseGroup} />}
        </Loaded>
        <div>
          <Loaded
            from={entries}
            failed="Could not load the catalogue"
            isEmpty={({ rows }) => rows.length === 0}
            empty="No medicines match. You can still add one by hand."
          >
            {({ rows }) => <Entries rows={rows} ticked={ticked} onTick={tick} />}
          </Loaded>
          <ShortPager label="Catalogue" page={page} size={SIZE} total={total} onPage={setPage} />
        </div>
      </div>
    </Dialog>
  );
}

interface GroupsProps {
  all: readonly CatalogueGroup[];
  chosen: string;
  expanded: string;
  /**
   * The flag tells a top group from a child, since only a top group opens or folds.
   */
  onChoose: (code: string, isTop: boolean) => void;
}

function Groups({ all, chosen, expanded, onChoose }: GroupsProps) {
  // Draws top groups and children alike. The data attribute is undefined for a top group, which
  // leaves it off the element, so styles can tell the two levels apart.
  const choice = ({ code, name, count }: CatalogueGroup, isTop: boolean) => (
    <UnstyledButton
      key={code}
      aria-pressed={chosen === code}
      aria-expanded={isTop ? expanded === code : undefined}
      data-within={!isTop || undefined}
      onClick={() => onChoose(code, isTop)}
    >
      {name}
      <span>{count.toLocaleString('en')}</span>
    </UnstyledButton>
  );
  return (
    <nav className="mm-groups" aria-label="Groups">
      <UnstyledButton aria-pressed={chosen === ''} onClick={() => onChoose('', true)}>
        All medicines
      </UnstyledButton>
      {all.flatMap(group => [
        choice(group, true),
        ...(expanded === group.code ? group.children.map(child => choice(child, false)) : []),
      ])}
    </nav>
  );
}

interface EntriesProps {
  rows: readonly Fields[];
  /**
   * May hold ids that are not among these rows.
   */
  ticked: ReadonlySet<string>;
  onTick: (ids: readonly string[], on: boolean) => void;
}

function Entries({ rows, ticked, onTick }: EntriesProps) {
  // Medicines already on the list show a mark instead of a checkbox, so selecting the page must
  // pass them by too.
  const open = rows.filter(entry => !entry.onList).map(idOf);
  // The length check matters because every() is true for an empty array, which would show a page
  // of listed medicines as selected. With 50 rows of which 10 are listed, all 40 others must be
  // ticked; one click then clears just those 40.
  const isAll = open.length > 0 && open.every(id => ticked.has(id));
  return (
    <table className="mm-entries" aria-label="Catalogue">
      <thead>
        <tr>
          <th>
            <Checkbox
              aria-label="Select this page"
              size="xs"
              disabled={open.length === 0}
              checked={isAll}
              onChange={() => onTick(open, !isAll)}
            />
          </th>
          <th>Generic name</th>
          <th>Strength</th>
          <th>Form</th>
          <th>ATC</th>
        </tr>
      </thead>
      <tbody>
        {rows.map(entry => {
          const id = idOf(entry);
          const name = medicineDisplayName(entry);
          return (
            <tr key={id} data-listed={Boolean(entry.onList) || undefined}>
              <td>
                {entry.onList ? (
                  <span title="Already on your list">✓</span>
                ) : (
                  <Checkbox
                    aria-label={`Select ${name}`}
                    size="xs"
                    checked={ticked.has(id)}
                    onChange={event => onTick([id], event.currentTarget.checked)}
                  />
                )}
              </td>
              <td>
                {asText(entry.genericName)}{' '}
                {entry.onList ? (
                  <Tag color="neutral">On your list</Tag>
                ) : (
                  entry.isCore === true && <Tag>Common</Tag>
                )}
              </td>
              <td>{unparted(asText(entry.strength)) || '—'}</td>
              <td>{asText(entry.dosageForm) || '—'}</td>
              <td>{asText(entry.atcCode) || '—'}</td>
            </tr>
          );
        })}
      </tbody>
    </table>
  );
}
