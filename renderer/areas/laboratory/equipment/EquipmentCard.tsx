/*
 * Draws one instrument from a finished EquipmentRow and changes nothing itself. Whether the
 * instrument is down decides the load text, the tag and which three figures are shown. A count or
 * share the row leaves undefined is shown as unknown, not as zero. Both actions go back to the
 * parent through callbacks.
 */
import { Button, Menu } from '@mantine/core';
import { Tag } from '#ui/badges/Tag';
import { type EquipmentRow, loadColor } from './catalogueRules';

interface EquipmentCardProps {
  equipment: EquipmentRow;
  /**
   * Without it the footer is left out, and with it the only way to reach onStatus and onDelete.
   */
  mayChange: boolean;
  onStatus: () => void;
  onDelete: () => void;
}

/** An instrument: whether it works, how full its day is, and when it is looked after next. */
export function EquipmentCard({ equipment, mayChange, onStatus, onDelete }: EquipmentCardProps) {
  const { name, code, manufacturer, status, isDown, utilizationPct, todayCount, dailyCapacity } = equipment;
  // The colour turns only above 85: a share of 85 is still grey, 86 warns.
  const color = loadColor(equipment);
  const isKnown = todayCount !== undefined;
  // Down is asked first because such a row carries a count of 0, which would read "0 / 100 tests".
  // Count and share are known separately, so "Load not known" can stand beside 40%.
  const load = isDown ? 'Offline' : isKnown ? `${todayCount} / ${dailyCapacity} tests` : 'Load not known';
  // The labels also serve as React keys below, so they must differ within each list.
  const figures = isDown
    ? [
        ['TODAY', '0'],
        ['DOWN', equipment.daysDown],
        ['ETA', equipment.nextMaintenance],
      ]
    : [
        ['TODAY', String(todayCount ?? '—')],
        ['CAPACITY', `${todayCount ?? '—'}/${dailyCapacity}`],
        ['NEXT PM', equipment.nextMaintenance],
      ];
  return (
    <article className="lab-equipment">
      <header>
        <div>
          <h3>{name}</h3>
          <p>{[code, manufacturer || 'Unknown Manufacturer'].filter(Boolean).join(' • ')}</p>
        </div>
        <Tag color={isDown ? 'critical' : 'good'}>{isDown ? status : 'Online'}</Tag>
      </header>
      <p>
        {equipment.departmentName} - Last maintained: {equipment.lastMaintenance || '—'}
      </p>
      <div className="lab-load">
        <span>{load}</span>
        {utilizationPct !== undefined && <b>{utilizationPct}%</b>}
        <i>
          <i style={{ width: `${Math.min(100, utilizationPct ?? 0)}%`, background: color }} />
        </i>
      </div>
      <dl>
        {figures.map(([label, value]) => (
          <div key={label}>
            <dt>{label}</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
      {isDown && <p>Counted from the last maintenance</p>}
      {mayChange && (
        <footer>
          <Button size="compact-sm" variant="default" onClick={onStatus}>
            Edit Status
          </Button>
          <Menu position="bottom-end">
            <Menu.Target>
              <Button size="compact-sm" variant="subtle" aria-label={`More for ${name}`}>
                More
              </Button>
            </Menu.Target>
            <Menu.Dropdown>
              <Menu.Item color="red" onClick={onDelete}>
                Delete Equipment
              </Menu.Item>
            </Menu.Dropdown>
          </Menu>
        </footer>
      )}
    </article>
  );
}
