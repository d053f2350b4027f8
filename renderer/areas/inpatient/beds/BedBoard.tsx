/*
 * Shows one ward at a time on a wall screen, with its beds as tiles and the totals of the given
 * wards in the summary. The current page decides which beds and which nurse coverage are loaded;
 * coverage is joined to the beds by bed id and drawn on held ones. Live news reloads both the
 * wards and the beds, since the summary comes from the ward counters and the tiles from the beds.
 * Until the beds have arrived, the counters of the ward fill the heading.
 */
import { useState } from 'react';
import {
  type CoverageAssignment,
  nurseWardAssignmentService,
} from '#areas/nursing/services/nurseWardAssignmentService';
import { getCurrentShift } from '#areas/nursing/services/shifts';
import { formatMoney } from '#core/display/money';
import { inWords } from '#core/kit/words';
import { useLive } from '#ui/data/useLive';
import { useLoaded } from '#ui/data/useLoaded';
import { WallBoard, type WallTile } from '#ui/page/WallBoard';
import { PersonAvatar } from '#ui/people/PersonAvatar';
import { type Bed, bedManagementService, type Ward } from '../services/bedManagementService';
import { bedManagementLiveUpdates } from '../services/bedNews';
import { bedLabel, bedToneOf, byBedNumber, isHeld, placeOf, shareOf, stayLength } from '../shared/bedFacts';
import { bedStreamOf } from '../vocabulary';
import { NOT_ASSESSED, WALL_TONES, wallToneOf } from './wallTones';

/** Longer than this without an answer, and the board says that it is old. */
const OLD_MS = 120_000;

const nameOf = ({ staff }: CoverageAssignment) =>
  [staff?.firstName, staff?.lastName].filter(Boolean).join(' ');

/** Who covers a bed: the first by name, the others counted and named on pointing at it. */
function Cover({ assignments }: { assignments: readonly CoverageAssignment[] }) {
  const [first, ...others] = assignments;
  if (!first?.staff) return null;
  const all = assignments
    .map(each => [nameOf(each), each.staff?.role].filter(Boolean).join(' · '))
    .join(', ');
  return (
    <span className="bw-cover" title={all}>
      <PersonAvatar name={nameOf(first)} size={20} />
      <span>
        {first.staff.role} {first.staff.firstName}
      </span>
      {others.length > 0 && ` +${others.length}`}
    </span>
  );
}

function tileOf(bed: Bed, assignments: readonly CoverageAssignment[]): WallTile {
  const tone = bedToneOf(bed);
  const isOccupied = bed.status === 'occupied';
  const label = bedLabel(bed, 'Occupied');
  const stream = bedStreamOf(bed.stream);
  // The right corner shows the length of stay for a held bed and the daily rate for an available
  // one. A missing rate becomes NaN, which is not above 0, so no price is drawn.
  return {
    id: bed.id,
    title: bed.bedNumber,
    tone: wallToneOf(bed),
    // Only the first letter is large, so that a state is not taken for a name.
    label: isOccupied || bed.status === 'reserved' ? label : label[0] + label.slice(1).toLowerCase(),
    isName: isOccupied,
    mark: stream && { text: stream.short.toUpperCase(), color: stream.color },
    left: assignments.length > 0 && isHeld(bed) && <Cover assignments={assignments} />,
    right: isHeld(bed)
      ? stayLength(bed.admittedAt)
      : tone === 'available' &&
        Number(bed.dailyRate) > 0 &&
        `${formatMoney(bed.dailyRate, { decimals: 0 })}/day`,
  };
}

/**
 * 90 is 'high', 89 and 70 are 'warning', 69 is 'good'. The list of pages uses the same 90 for
 * `isHigh`, so both have to change together.
 */
const levelOf = (percent: number) => (percent >= 90 ? 'high' : percent >= 70 ? 'warning' : 'good');

interface BedBoardProps {
  wards: readonly Ward[];
  /** Whose wards they are: a department's beds are not those of the hospital. */
  place?: string;
  reloadWards: () => void;
  onClose: () => void;
}

/** The beds of one ward after the other, for a screen on the wall. */
export function BedBoard({ wards, place = 'Hospital', reloadWards, onClose }: BedBoardProps) {
  const [index, setIndex] = useState(0);
  // The list of wards may have become shorter.
  const page = index < wards.length ? index : 0;
  const ward = wards[page];
  const beds = useLoaded({
    choice: [ward?.id],
    when: ward !== undefined,
    load: signal => bedManagementService.getBedTiles(ward?.id ?? '', {}, signal),
    every: 60_000,
  });
  const shift = getCurrentShift();
  // Date and type of the shift belong to the choice, so a render after the change of shift asks
  // for the new cover.
  const cover = useLoaded({
    choice: [ward?.id, shift.shiftDate, shift.shiftType],
    when: ward !== undefined,
    load: signal => nurseWardAssignmentService.getWardCoverage(ward?.id ?? '', shift, signal),
    changes: ['nurse-ward-assignments'],
  });
  useLive(bedManagementLiveUpdates, {
    refresh: () => {
      reloadWards();
      void beds.reload();
    },
  });

  const sum = (counter: 'occupiedBeds' | 'totalBeds') =>
    wards.reduce((total, each) => total + (each[counter] ?? 0), 0);
  const [taken, all] = [sum('occupiedBeds'), sum('totalBeds')];
  // While the cover is not loaded, `new Map(undefined)` is empty and the tiles appear without
  // nurses.
  const covered = new Map(cover.data?.map(({ bedId, assignments }) => [bedId, assignments]));
  // Loaded beds win over the counters of the ward, which fill in until then. An empty list counts
  // as loaded: it gives 0 beds and does not fall back to the counters.
  const own = beds.data;
  const occupied = own ? own.filter(isHeld).length : (ward?.occupiedBeds ?? 0);
  const available = own ? own.filter(bed => bed.status === 'available').length : (ward?.availableBeds ?? 0);
  const percent = shareOf(occupied, own?.length ?? ward?.totalBeds);
  // A `loadedAt` of 0 does not count as old. With beds asked for every 60 seconds, an answer from
  // 121 seconds ago does.
  const isOld = beds.loadedAt > 0 && Date.now() - beds.loadedAt > OLD_MS;
  // `toSorted` returns a copy, so the loaded data keeps its order. Tiles are undefined until there
  // is an answer or an error, and an error without data gives an empty list with its own text.
  // NOT_ASSESSED joins the legend when a bed of this ward has that tone.
  return (
    <WallBoard
      name="BED BOARD"
      summary={`${place}: ${taken}/${all} occupied (${shareOf(taken, all)}%)`}
      what="Ward"
      pages={wards.map(each => ({
        id: each.id,
        name: each.name,
        figure: `${each.occupiedBeds ?? 0}/${each.totalBeds}`,
        isHigh: shareOf(each.occupiedBeds, each.totalBeds) >= 90,
      }))}
      page={page}
      onPage={setIndex}
      head={
        <>
          <h1>{ward?.name ?? 'Ward'}</h1>
          <span>{ward && [inWords(ward.type), placeOf(ward)].filter(Boolean).join(' · ')}</span>
          <p>
            <span data-level="good">
              <strong>{available}</strong> available
            </span>
            <span>
              <strong>{occupied}</strong> occupied
            </span>
            <strong data-level={levelOf(percent)}>{percent}%</strong>
          </p>
        </>
      }
      tiles={
        own?.toSorted(byBedNumber).map(bed => tileOf(bed, covered.get(bed.id) ?? [])) ??
        (beds.error ? [] : undefined)
      }
      empty={own ? 'No beds in this ward' : 'The beds could not be loaded.'}
      tones={[
        ...Object.values(WALL_TONES),
        ...(own?.some(bed => wallToneOf(bed) === NOT_ASSESSED) ? [NOT_ASSESSED] : []),
      ]}
      updatedAt={beds.loadedAt}
      isStale={Boolean(beds.error) || beds.fromCache || isOld}
      onClose={onClose}
    />
  );
}
