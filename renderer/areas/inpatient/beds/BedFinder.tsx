/*
 * Searches free beds by ward, type, equipment and price, and lists the answer in three groups by
 * how well they fit. The fields write to `criteria`, and the search runs when the form is
 * submitted, not while it is filled in. With a department scope the answer is cut down to the
 * given wards before it is kept. What happens with a found bed is left to the callbacks: open it,
 * admit to it or go to its ward.
 */
import { Button, Checkbox, Group, Select, SimpleGrid, Text } from '@mantine/core';
import { IconSearch } from '@tabler/icons-react';
import { useState } from 'react';
import { formatMoney } from '#core/display/money';
import { inWords } from '#core/kit/words';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { Dialog } from '#ui/dialogs/Dialog';
import { NumberField } from '#ui/inputs/NumberField';
import {
  type Bed,
  type BedCriteria,
  type BedSearchAnswer,
  bedManagementService,
  type Ward,
} from '../services/bedManagementService';
import { equipmentOf } from '../shared/bedFacts';
import { BED_TYPES, GENDER_POLICIES } from '../shared/wardOptions';
import { BED_EQUIPMENT, BED_EQUIPMENT_FLAGS } from '../vocabulary';
import type { DepartmentScope } from './useBedsPage';

/**
 * Order of the groups on the page. The first entries are also keys of BedSearchAnswer, which `as
 * const` keeps as literal types, so that `answer[name]` can be read below.
 */
const SECTIONS = [
  ['exactMatches', 'Fits exactly'],
  ['partialMatches', 'Fits partly'],
  ['alternatives', 'Other free beds'],
] as const;

/** Only beds of wards that the department has. */
function withinWards(answer: BedSearchAnswer, wardIds: ReadonlySet<string>): BedSearchAnswer {
  const own = (beds: Bed[]) => beds.filter(({ wardId }) => wardIds.has(wardId));
  const exactMatches = own(answer.exactMatches);
  const partialMatches = own(answer.partialMatches);
  const alternatives = own(answer.alternatives);
  // Counted anew, since the total in the answer may include beds that were just filtered out: 3 +
  // 1 + 0 left give 4.
  const totalAvailable = exactMatches.length + partialMatches.length + alternatives.length;
  return { exactMatches, partialMatches, alternatives, totalAvailable };
}

interface BedFinderProps {
  wards: readonly Ward[];
  scope?: DepartmentScope;
  onAdmit?: (bed: Bed) => void;
  onGoToWard: (bed: Bed) => void;
  onOpen: (bed: Bed) => void;
  onClose: () => void;
}

/**
 * Missing values are dropped and repeated ones kept once. Sorting is by text, so the floors '2',
 * '10' and '1' come out as '1', '10', '2'.
 */
const distinct = (values: unknown[]) =>
  [...new Set(values.filter(value => typeof value === 'string'))].sort();

/** Asks the server which free beds have what a patient needs. */
export function BedFinder({ wards, scope, onAdmit, onGoToWard, onOpen, onClose }: BedFinderProps) {
  const [criteria, setCriteria] = useState<BedCriteria>({});
  const [answer, setAnswer] = useState<BedSearchAnswer>();
  // Changes are laid over the latest state, so one field leaves the others as they are; an
  // undefined value overwrites the former one and so clears it.
  const set = (changes: BedCriteria) => setCriteria(before => ({ ...before, ...changes }));
  const search = useAction(
    async () => {
      // Old results go at once. Should the search fail, the error does not stand above beds that
      // were found for other criteria.
      setAnswer(undefined);
      const found = await bedManagementService.searchAvailable(criteria);
      // Without a scope the answer is kept as it came. With one, `wards` decides which beds
      // remain, so a ward that is not in that list loses its beds here.
      setAnswer(scope ? withinWards(found, new Set(wards.map(({ id }) => id))) : found);
    },
    { failed: 'The beds could not be searched.' },
  );
  // Select knows an empty field as null, the criteria as undefined, so both directions are
  // translated. A null `value` also keeps the field controlled, where undefined would let it hold
  // a value of its own.
  const choice = (name: 'wardType' | 'bedType' | 'genderPolicy' | 'floor' | 'building') => ({
    clearable: true,
    value: criteria[name] ?? null,
    onChange: (value: string | null) => set({ [name]: value ?? undefined }),
  });
  // Before the first search this is undefined, so the message that no bed was found waits for an
  // answer whose three groups are empty.
  const nothing = answer && SECTIONS.every(([name]) => answer[name].length === 0);
  // An unticked checkbox gives `false || undefined`, so it takes its wish back instead of asking
  // for beds without that equipment. An emptied rate becomes undefined too and not 0, which would
  // be a limit of its own.
  return (
    <Dialog title="Find a bed" size={860} onClose={onClose} onSubmit={() => search.run()}>
      <SimpleGrid cols={3} spacing="sm" mb="sm">
        <Select
          label="Ward type"
          data={distinct(wards.map(({ type }) => type)).map(value => ({ value, label: inWords(value) }))}
          {...choice('wardType')}
        />
        <Select label="Bed type" data={BED_TYPES} {...choice('bedType')} />
        <Select label="For" data={GENDER_POLICIES} {...choice('genderPolicy')} />
        <Select label="Floor" data={distinct(wards.map(({ floor }) => floor))} {...choice('floor')} />
        <Select
          label="Building"
          data={distinct(wards.map(({ building }) => building))}
          {...choice('building')}
        />
        <NumberField
          label="Highest daily rate"
          min={0}
          value={criteria.maxDailyRate ?? ''}
          onChange={rate => set({ maxDailyRate: typeof rate === 'number' ? rate : undefined })}
        />
      </SimpleGrid>
      <Group justify="space-between" mb="md">
        <Group gap="md">
          {BED_EQUIPMENT_FLAGS.map(flag => (
            <Checkbox
              key={flag}
              label={BED_EQUIPMENT[flag].label}
              checked={criteria[flag] ?? false}
              onChange={event => set({ [flag]: event.currentTarget.checked || undefined })}
            />
          ))}
        </Group>
        <Button type="submit" loading={search.busy} leftSection={<IconSearch size={16} />}>
          Search
        </Button>
      </Group>
      <ActionError of={search} />
      {nothing && (
        <Text ta="center" py="lg" role="status">
          No free bed was found.
        </Text>
      )}
      {answer &&
        SECTIONS.filter(([name]) => answer[name].length > 0).map(([name, label]) => (
          <section key={name} aria-label={label}>
            <Text fw={600} my="xs">
              {label} ({answer[name].length})
            </Text>
            <div className="bw-choices">
              {answer[name].map(bed => (
                <article key={bed.id} className="bw-found">
                  <button type="button" className="bw-number" onClick={() => onOpen(bed)}>
                    {bed.bedNumber}
                  </button>
                  <span className="bw-detail">
                    {[
                      bed.wardName,
                      inWords(bed.bedType),
                      Number(bed.dailyRate) > 0 && `${formatMoney(bed.dailyRate, { decimals: 0 })}/day`,
                    ]
                      .filter(Boolean)
                      .join(' · ')}
                  </span>
                  <span>
                    {bed.matchDetails.map(each => (
                      <Tag key={each} color="good">
                        {each}
                      </Tag>
                    ))}
                    {equipmentOf(bed).map(each => (
                      <Tag key={each}>{each}</Tag>
                    ))}
                  </span>
                  <div className="bw-task-actions">
                    {onAdmit && (
                      <Button size="compact-sm" variant="light" onClick={() => onAdmit(bed)}>
                        Admit
                      </Button>
                    )}
                    <Button size="compact-sm" variant="default" onClick={() => onGoToWard(bed)}>
                      Go to Ward
                    </Button>
                  </div>
                </article>
              ))}
            </div>
          </section>
        ))}
    </Dialog>
  );
}
