/*
 * Renders the same tiles twice, the second time flat.
 */
import { StatTiles } from '#ui/page/StatTiles';

/**
 * Two tiles carry null and undefined where a number would be, and these two have no click handler.
 */
const tiles = [
  { label: 'Patients', value: 31, onClick: () => {}, pressed: true },
  { label: 'Critical', value: 2, color: 'critical', onClick: () => {} },
  { label: 'Vitals due', value: 6, detail: '2 late', onClick: () => {} },
  { label: 'Waiting for a bed', value: null },
  { label: 'Discharges', value: undefined },
];

export function FiguresExample() {
  return (
    <div style={{ padding: 20 }}>
      <StatTiles tiles={tiles} />
      <StatTiles tiles={tiles} flat />
    </div>
  );
}
