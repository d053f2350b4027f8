import { Button } from '@mantine/core';
import { IconPrinter } from '@tabler/icons-react';
import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import type { Month } from '#areas/departments/services/workspace/clinics';
import { asNumber, asText, type Fields, inside, listOf } from '#core/kit/answers';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { MonthlyReturn } from '../shared/MonthlyReturn';
import { type ReturnTable, rowsOf, surveillanceText } from '../shared/monthlyReturnRules';

const SEXES = [
  { key: 'M', label: 'Male' },
  { key: 'F', label: 'Female' },
  { key: 'TG', label: 'TG' },
];
export const STI_REPORT_COLUMNS = [...SEXES, { key: 'total', label: 'Total' }];

const count = (value: unknown) => asNumber(value) ?? 0;

/** The sections of the report; what is not counted in them is said below. */
function stiReportTables(report: Fields, answer: Fields): ReturnTable[] {
  const names = inside(answer.rows);
  const [attendance, hiv, completed] = [report.attendance, report.hiv, report.completed].map(inside) as [
    Fields,
    Fields,
    Fields,
  ];
  const counts = (section: unknown) => inside(inside(section).rows);
  const { uniqueClients, hctOnly, registeredNotSeen } = attendance;
  const indeterminate = count(inside(hiv.indeterminate).total);
  const serials = listOf<Fields>(hiv.indeterminateList).map(({ serialNo }) => asText(serialNo));
  const isHivNoted = indeterminate + count(hiv.knownPositive) + count(hiv.declined) > 0;
  const others = ['lostToFollowUp', 'transferred', 'died'].map(name => count(completed[name]));
  return [
    {
      title: '1) Reason for visit',
      columns: STI_REPORT_COLUMNS,
      rows: [
        ...listOf<Fields>(names.attendance).map(({ key, label }) => ({
          label: asText(label),
          cell: `attendance.${asText(key)}`,
          counts: counts(attendance)[asText(key)] ?? {},
        })),
        { label: 'Total', cell: 'attendance.total', counts: attendance.total, total: true },
      ],
      note: [
        `Attendances, not clients: ${count(uniqueClients)} different clients.`,
        count(hctOnly) > 0 && `Other includes ${count(hctOnly)} seen only for HIV testing.`,
        count(registeredNotSeen) > 0 &&
          `${count(registeredNotSeen)} registered but left before being seen (not counted).`,
      ]
        .filter(Boolean)
        .join(' '),
    },
    {
      title: '2) Syndromes treated',
      columns: [...SEXES, { key: '', label: '' }],
      rows: listOf<Fields>(names.syndromes).map(({ key, label, sexes }) => ({
        label: asText(label),
        cell: `syndromes.${asText(key)}`,
        counts: counts(report.syndromes)[asText(key)] ?? {},
        void: SEXES.map(each => each.key).filter(sex => Array.isArray(sexes) && !sexes.includes(sex)),
      })),
      note: 'A client treated for two syndromes counts in both rows.',
    },
    {
      title: '3) HIV testing',
      columns: STI_REPORT_COLUMNS,
      rows: rowsOf(report, 'hiv', {
        tested: 'Total tests done',
        positive: 'Tested positive',
        referredArt: 'Referred for ART',
        linked: 'Linked to care (ART started)',
        notReferred: 'Positive, not yet referred',
      }),
      note: isHivNoted
        ? `Indeterminate (repeat due): ${indeterminate}${serials.length > 0 ? ` (${serials.join(', ')})` : ''}. Not tested: ${count(hiv.knownPositive)} known positive, ${count(hiv.declined)} declined.`
        : undefined,
    },
    {
      title: '4) Completed treatment, discharged or referred out',
      columns: STI_REPORT_COLUMNS,
      rows: rowsOf(
        report,
        'completed',
        { resolved: 'Resolved and discharged', referredOut: 'Referred out', total: 'Total' },
        'total',
      ),
      note: others.some(Boolean)
        ? `Also closed (not counted): ${others[0]} lost to follow-up, ${others[1]} transferred, ${others[2]} died.`
        : undefined,
    },
  ];
}

interface StiMonthlyReportPanelProps {
  departmentId: string;
  user: StoredSessionUser;
}

/** A submission goes to national surveillance at once: nobody approves it. */
export function StiMonthlyReportPanel({ departmentId, user }: StiMonthlyReportPanelProps) {
  const print = useAction(
    (month: Month, more: Readonly<Record<string, string>> = {}) =>
      departmentWorkspaceService.printStiMonthly(departmentId, month, more),
    { done: false },
  );
  return (
    <>
      <ActionError of={print} />
      <MonthlyReturn
        departmentId={departmentId}
        user={user}
        load={departmentWorkspaceService.stiMonthly}
        submit={departmentWorkspaceService.submitStiMonthly}
        note
        tables={stiReportTables}
        headline={report => `Total attendance: ${count(inside(inside(report.attendance).total).total)}`}
        tools={month => (
          <>
            <Button
              variant="default"
              leftSection={<IconPrinter size={16} />}
              disabled={print.busy}
              onClick={() => void print.run(month)}
            >
              Print
            </Button>
            <Button
              variant="subtle"
              disabled={print.busy}
              onClick={() => void print.run(month, { layout: 'paper' })}
            >
              Print paper layout
            </Button>
          </>
        )}
        versionTools={(month, { version }) => (
          <Button
            size="compact-xs"
            variant="subtle"
            disabled={print.busy}
            onClick={() => void print.run(month, { version: String(version) })}
          >
            Print
          </Button>
        )}
        words={{
          title: 'Monthly report',
          submitted: answer => `Submitted as version ${asText(answer.version)}.${surveillanceText(answer)}`,
          follows: current =>
            `It goes to national surveillance at once.${current ? ` Version ${current.version} is kept.` : ''}`,
        }}
      />
    </>
  );
}
