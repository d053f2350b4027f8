import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import { asText, type Fields, inside, listOf } from '#core/kit/answers';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { humanizeKey } from '../shared/clinicHelpers';
import { MonthlyReturn } from '../shared/MonthlyReturn';
import { type ReturnTable, surveillanceText } from '../shared/monthlyReturnRules';

const COLUMNS = [
  { key: 'M', label: 'Male' },
  { key: 'F', label: 'Female' },
  { key: 'TG', label: 'TG' },
  { key: 'total', label: 'Total' },
];

const TITLES: Readonly<Record<string, string>> = {
  treatment: 'Treatment',
  viralLoad: 'Viral load',
  testing: 'Infants and contacts',
};

/** The sections and rows that the server names; without names, whatever it has counted. */
function hivReturnTables(report: Fields, answer: Fields): ReturnTable[] {
  const named = inside(answer.rows);
  return Object.entries(report).flatMap(([section, counts], index) => {
    const figures = inside(inside(counts).rows ?? counts);
    if (Object.keys(figures).length === 0) return [];
    const rows = listOf<Fields>(named[section]);
    const keys = rows.length > 0 ? rows : Object.keys(figures).map(key => ({ key, label: humanizeKey(key) }));
    return [
      {
        title: `${index + 1}) ${TITLES[section] ?? humanizeKey(section)}`,
        columns: COLUMNS,
        rows: keys.map(({ key, label }) => {
          const value = figures[asText(key)];
          const isBySex = Object.keys(inside(value)).some(name => name !== 'total');
          return {
            label: asText(label),
            cell: `${section}.${asText(key)}`,
            counts: typeof value === 'number' ? { total: value } : value,
            void: isBySex ? [] : ['M', 'F', 'TG'],
          };
        }),
      },
    ];
  });
}

interface HivMonthlyReturnProps {
  departmentId: string;
  user: StoredSessionUser;
}

/** Submitted by the clinic, approved by the officer in charge, and only then sent to national surveillance. */
export const HivMonthlyReturn = ({ departmentId, user }: HivMonthlyReturnProps) => (
  <MonthlyReturn
    departmentId={departmentId}
    user={user}
    load={departmentWorkspaceService.hivMonthly}
    submit={departmentWorkspaceService.submitHivMonthly}
    approve={departmentWorkspaceService.approveHivMonthly}
    note
    tables={hivReturnTables}
    words={{
      approved: answer => `Approved version ${asText(answer.version)}.${surveillanceText(answer)}`,
      approving: 'It is sent to national surveillance as soon as you approve it.',
    }}
  />
);
