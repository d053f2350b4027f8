/*
 * Shows the versions of each standard block with the forms that use them, and lets an earlier
 * version be retired or restored. The blocks are loaded once as a nested list and flattened into
 * one table row per version, each row keeping a reference to its block. A row's action sends the
 * request and puts the answer in place of the list, or loads the list again if the answer can't be
 * read. The current version has no action, as it can be neither retired nor restored here.
 */
import { Tag } from '#ui/badges/Tag';
import { type Banners, useBannerAction, useBannerLoad } from '#ui/data/banners';
import { Loaded } from '#ui/data/Loaded';
import { useAnswered } from '#ui/data/useAnswered';
import { PageCard } from '#ui/page/PageCard';
import { CellLines } from '#ui/table/CellLines';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { customFormsErrorText, customFormsService } from '../services/customFormsService';
import { blockVersionsOf, type VersionedBlock } from '../services/formGovernance';
import { changesText } from './governanceRules';
import './governance.css';

type Version = VersionedBlock['versions'][number];
/**
 * A version together with what the table needs around it: a key unique across blocks, the block it
 * belongs to, and whether it heads that block's group.
 */
interface VersionRow extends Version {
  key: string;
  block: VersionedBlock;
  isFirst: boolean;
}

/**
 * Sorting is off in all columns, because the block's name is drawn on the first row of its group
 * alone; in another order the rows below would lose their heading.
 */
const columns: Column<VersionRow>[] = [
  {
    id: 'block',
    title: 'Block',
    sortable: false,
    // Names the block on each row, even where the cell below stays blank.
    value: ({ block, version }) => `${block.name} v${version}`,
    cell: ({ block, isFirst }) =>
      isFirst && (
        <CellLines>
          <b>{block.name}</b>
          <small>{block.code}</small>
        </CellLines>
      ),
  },
  {
    id: 'version',
    title: 'Version',
    sortable: false,
    // Current is tested before retired, so a version marked as both shows as current. One with
    // neither mark is an earlier version that can still be published.
    cell: ({ version, current, retired }) => (
      <>
        v{version}{' '}
        {current ? (
          <Tag color="good">Current</Tag>
        ) : retired ? (
          <Tag color="urgent">Retired</Tag>
        ) : (
          <Tag color="neutral">Supported</Tag>
        )}
      </>
    ),
  },
  {
    id: 'forms',
    title: 'Forms on it (live / drafts)',
    sortable: false,
    // A count of 0 is kept and only a missing one becomes a question mark: live 0 with unknown
    // drafts reads "0 / ?".
    cell: ({ live, drafts }) => `${live ?? '?'} / ${drafts ?? '?'}`,
  },
  { id: 'changes', title: 'What changed since', sortable: false, whole: true, value: changesText },
];

const describe = customFormsErrorText;

/** Earlier versions of the standard questions, and which of them may still be published. */
export function StandardBlockVersionsPanel({ setError, setNotice }: Banners) {
  const loaded = useBannerLoad(setError, { load: customFormsService.blockVersions, describe });
  const [now, answered] = useAnswered(loaded);
  // The row's retired flag is its state before the click, so it decides both the request and the
  // wording: a retired version is restored, another is retired.
  const change = useBannerAction(
    { setError, setNotice },
    async ({ block, version = 0, retired }: VersionRow) => {
      const { code, name, currentVersion } = block;
      const answer = retired
        ? await customFormsService.restoreBlockVersion(code, version)
        : await customFormsService.retireBlockVersion(code, version);
      try {
        answered(blockVersionsOf(answer));
      } catch {
        // Not waited for, so the notice appears at once and the table catches up when the list
        // arrives.
        void loaded.reload();
      }
      return retired
        ? `"${name}" v${version} restored.`
        : `"${name}" v${version} retired: forms still on it must take v${currentVersion} before publishing.`;
    },
    { describe },
  );
  return (
    <PageCard title="Standard block versions" flush>
      <p className="fg-note" style={{ padding: '12px 16px' }}>
        When a block changes, its earlier versions are kept: forms on them see “Standard block update
        available” and can still publish. Retire an earlier version once facilities have had time to move;
        forms still on it then cannot publish until they take the update.
      </p>
      <Loaded from={loaded} failed="The versions could not be loaded.">
        {found => {
          const blocks = now ?? found;
          // A block "vitals" with versions 2 and 1 gives two rows with the keys "vitals 2" and
          // "vitals 1", the first of them marked isFirst. The version number alone would not do as
          // a key, since other blocks have the same numbers.
          const rows = blocks.flatMap(block =>
            block.versions.map((version, index) => ({
              ...version,
              key: `${block.code} ${version.version}`,
              block,
              isFirst: index === 0,
            })),
          );
          // The closing note appears when no block has more than one version, and so nothing in
          // the table can be retired.
          return (
            <>
              <DataTable
                label="Standard block versions"
                rows={rows}
                columns={columns}
                rowKey={row => row.key}
                people
                next={row =>
                  row.current
                    ? undefined
                    : {
                        label: row.retired ? 'Restore' : 'Retire',
                        disabled: change.busy,
                        onClick: () => void change.run(row),
                      }
                }
              />
              {blocks.every(({ versions }) => versions.length <= 1) && (
                <p style={{ padding: 16 }}>
                  Every block is on its first version: there is nothing to retire yet.
                </p>
              )}
            </>
          );
        }}
      </Loaded>
    </PageCard>
  );
}
