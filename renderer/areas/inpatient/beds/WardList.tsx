/*
 * Draws the wards in foldable groups, with occupied and total beds for each group and a bar for
 * each ward. wardGroups decides the groups and their sums; this code adds the folding and passes a
 * chosen ward's id back to its owner. Which ward is active is decided outside, and which groups
 * are folded is kept here under a key of its own.
 */
import { ActionIcon, UnstyledButton } from '@mantine/core';
import { IconChevronDown, IconChevronRight, IconPencil } from '@tabler/icons-react';
import { useKept } from '#ui/data/useKept';
import type { Ward } from '../services/bedManagementService';
import { fullnessOf, placeOf, shareOf } from '../shared/bedFacts';
import { occupancyColor, wardGroups } from './wardRules';

interface WardListProps {
  wards: readonly Ward[];
  wardId: string;
  onChoose: (wardId: string) => void;
  /**
   * Without it the rows have no pencil button.
   */
  onEdit?: (ward: Ward) => void;
}

/** The wards in groups that fold, each with how full it is. */
export function WardList({ wards, wardId, onChoose, onEdit }: WardListProps) {
  // Keeps the folded groups, not the open ones, so a group that appears for the first time is
  // open.
  const [folded, setFolded] = useKept<readonly string[]>('beds folded', []);
  // Removes the key if it is there and adds it otherwise, in a new array each time. With "a" and
  // "b" folded, a click on "a" leaves "b".
  const fold = (key: string) =>
    setFolded(before => (before.includes(key) ? before.filter(each => each !== key) : [...before, key]));
  return wardGroups(wards).map(group => {
    // Folding hides the rows alone; the heading with its counts stays, so a full group can still
    // be noticed.
    const isOpen = !folded.includes(group.key);
    const Arrow = isOpen ? IconChevronDown : IconChevronRight;
    return (
      <section key={group.key}>
        <UnstyledButton className="bw-group" aria-expanded={isOpen} onClick={() => fold(group.key)}>
          <Arrow size={14} aria-hidden />
          {group.label} ({group.wards.length})
          <span data-high={fullnessOf(shareOf(group.occupied, group.total)) || undefined}>
            {group.occupied}/{group.total}
          </span>
        </UnstyledButton>
        {isOpen &&
          group.wards.map(ward => (
            <WardRow
              key={ward.id}
              ward={ward}
              active={ward.id === wardId}
              onChoose={() => onChoose(ward.id)}
              onEdit={onEdit && (() => onEdit(ward))}
            />
          ))}
      </section>
    );
  });
}

interface WardRowProps {
  ward: Ward;
  active: boolean;
  onChoose: () => void;
  /**
   * Sits beside the main button and not inside it, since a button must not contain another;
   * editing therefore does not also choose the ward.
   */
  onEdit?: () => void;
}

function WardRow({ ward, active, onChoose, onEdit }: WardRowProps) {
  // A missing count is taken as 0, so the row still has numbers to show: "0 free" and 0 of the
  // total.
  const { availableBeds: free = 0, occupiedBeds: occupied = 0, totalBeds: total } = ward;
  const share = shareOf(occupied, total);
  // Both a text and a switch: if set, it is printed beside the bar and marks the row with
  // data-high, and the bar gets no inline colour, which leaves that to the stylesheet. Otherwise
  // occupancyColor picks the colour from the share.
  const mark = fullnessOf(share, free);
  return (
    <div className="bw-ward" data-high={mark || undefined} data-active={active || undefined}>
      <UnstyledButton
        className="bw-ward-open"
        aria-current={active || undefined}
        title={placeOf(ward)}
        onClick={onChoose}
      >
        <span className="bw-ward-line">
          <strong>{ward.name}</strong>
          <span className="bw-free" data-none={free === 0 || undefined}>
            {free} free
          </span>
        </span>
        <span className="bw-ward-line bw-detail">
          <span className="bw-bar">
            <span style={{ width: `${share}%`, background: mark ? undefined : occupancyColor(share) }} />
          </span>
          {mark && <strong>{mark}</strong>}
          {occupied}/{total}
        </span>
      </UnstyledButton>
      {onEdit && (
        <ActionIcon
          className="bw-ward-edit"
          size={22}
          title="Edit Ward"
          aria-label={`Edit Ward ${ward.name}`}
          onClick={onEdit}
        >
          <IconPencil size={14} />
        </ActionIcon>
      )}
    </div>
  );
}
