import { Button, Group, NativeSelect, SegmentedControl, Title } from '@mantine/core';
import { type ReactNode, useState } from 'react';
import type { BodyMap, BodyMark, BurnRegion } from '../services/bodyMap';
import {
  type AgeBand,
  type BodyView,
  bodyMapKindLabel,
  burnDepthShort,
  figureForAgeBand,
  markTypeLabel,
  regionLabel,
} from '../services/bodyRegions';
import { BodyFigure } from '../shared/body-maps/BodyFigure';
import {
  type BodyMapChanges,
  compareBodyMaps,
  newestFirst,
  previousBodyMap,
} from '../shared/body-maps/bodyMapChanges';
import { burnedPart, mapTime, numbersOf } from '../shared/body-maps/mapTexts';
import { DepthKey } from './DepthKey';

interface BodyMapCompareProps {
  map: BodyMap;
  /** All of the patient's. */
  maps: readonly BodyMap[];
  /** The band for which a map was made. */
  bandOf: (map: BodyMap) => AgeBand | null;
  onClose: () => void;
}

const amountOf = ({ fraction }: BurnRegion) => (fraction === 1 ? 'whole region' : burnedPart(fraction));
const burnOf = (burn: BurnRegion) => `${burnDepthShort(burn.depth)}, ${amountOf(burn)}`;

/** Two versions side by side, with what changed in words. */
export function BodyMapCompare({ map, maps, bandOf, onClose }: BodyMapCompareProps) {
  const candidates = newestFirst(maps.filter(each => each.kind === map.kind && each.id !== map.id));
  const [otherId, setOtherId] = useState(() => (previousBodyMap(map, maps) ?? candidates[0])?.id ?? '');
  const [view, setView] = useState<BodyView>('front');
  const kind = (bodyMapKindLabel(map.kind) ?? 'map').toLowerCase();
  const other = candidates.find(each => each.id === otherId) ?? candidates[0];
  const close = (
    <Button variant="default" size="xs" onClick={onClose}>
      Close
    </Button>
  );
  if (!other) {
    return (
      <section className="bm-compare">
        <Group justify="space-between">
          <Title order={3}>Compare</Title>
          {close}
        </Group>
        <p>There is no other {kind} to compare with.</p>
      </section>
    );
  }

  const [after, before] = newestFirst([map, other]) as [BodyMap, BodyMap];
  const remark = (each: BodyMap) => {
    if (each.id === map.supersedesId) return ' (previous version)';
    return each.isLatest ? '' : ' (earlier version)';
  };
  return (
    <section className="bm-compare">
      <Group gap="sm" mb="md">
        <Title order={3} mr="auto">
          Compare {kind}
        </Title>
        <NativeSelect
          size="xs"
          aria-label="Compare with"
          data={candidates.map(each => ({ value: each.id, label: mapTime(each.recordedAt) + remark(each) }))}
          value={other.id}
          onChange={event => setOtherId(event.target.value)}
        />
        <SegmentedControl
          size="xs"
          aria-label="View"
          data={[
            { value: 'front', label: 'Front' },
            { value: 'back', label: 'Back' },
          ]}
          value={view}
          onChange={value => setView(value as BodyView)}
        />
        {close}
      </Group>
      <div className="bm-versions">
        {[before, after].map(each => (
          <div key={each.id}>
            <h4>
              {each === before ? 'Before' : 'After'} · {mapTime(each.recordedAt)}
              {each.recordedByName && ` · ${each.recordedByName}`}
            </h4>
            {each.kind === 'burn' && typeof each.tbsaPercent === 'number' && <p>{each.tbsaPercent}% TBSA</p>}
            <BodyFigure
              view={view}
              figure={figureForAgeBand(bandOf(each))}
              marks={each.marks ?? []}
              markNumbers={numbersOf(each.marks)}
              burnRegions={each.burnRegions ?? []}
            />
          </div>
        ))}
        <Changes before={before} after={after} changes={compareBodyMaps(before, after)} />
      </div>
      {map.kind === 'burn' && <DepthKey />}
    </section>
  );
}

interface ChangesProps {
  before: BodyMap;
  after: BodyMap;
  changes: BodyMapChanges;
}

function Changes({ before, after, changes }: ChangesProps) {
  const { burn, marks, tbsaChange } = changes;
  const [was, is] = [numbersOf(before.marks), numbersOf(after.marks)];
  const markOf = (mark: BodyMark, numbers: Map<string, number>) =>
    `#${numbers.get(mark.id)} ${markTypeLabel(mark.type)} — ${regionLabel(mark.regionId)}`;
  const isSame = [...Object.values(burn), ...Object.values(marks)].every(list => list.length === 0);
  return (
    <div className="bm-changes">
      <h4>What changed</h4>
      {isSame && <p>No differences in the marked sites.</p>}
      {Boolean(tbsaChange) && (
        <p data-way={tbsaChange! > 0 ? 'worse' : 'better'}>
          TBSA {before.tbsaPercent}% → {after.tbsaPercent}% ({tbsaChange! > 0 && '+'}
          {tbsaChange})
        </p>
      )}
      <ChangeList
        title="Newly burned"
        rows={burn.added.map(each => `${regionLabel(each.regionId)}: ${burnOf(each)}`)}
      />
      <ChangeList
        title="No longer marked"
        rows={burn.removed.map(each => `${regionLabel(each.regionId)} (was ${burnDepthShort(each.depth)})`)}
      />
      <ChangeList
        title="Changed"
        rows={burn.changed.map(
          each => `${regionLabel(each.regionId)}: ${burnOf(each.from)} → ${burnOf(each.to)}`,
        )}
      />
      <ChangeList title="Added" rows={marks.added.map(mark => markOf(mark, is))} />
      <ChangeList title="Removed" rows={marks.removed.map(mark => markOf(mark, was))} />
      <ChangeList
        title="Changed"
        rows={marks.changed.map(({ mark, fields }) => `${markOf(mark, is)}: ${fields.join(', ')} changed`)}
      />
    </div>
  );
}

function ChangeList({ title, rows }: { title: string; rows: string[] }): ReactNode {
  if (rows.length === 0) return null;
  return (
    <>
      <h5>{title}</h5>
      <ul>
        {rows.map(row => (
          <li key={row}>{row}</li>
        ))}
      </ul>
    </>
  );
}
