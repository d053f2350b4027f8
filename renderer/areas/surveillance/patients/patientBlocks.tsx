/*
 * Renders the small pieces that patient screens are put together from: a loading notice, an empty
 * table row, the list of active alerts, fact lists and an avatar of initials. The pieces keep no
 * state and fetch nothing. What they show comes in as props, and gaps are filled with a dash, a
 * question mark or a fixed sentence.
 */
import { Loader, Table } from '@mantine/core';
import type { ReactNode } from 'react';
import { inWords } from '#core/kit/words';
import { EmptyState } from '#ui/feedback/EmptyState';
import { PageCard } from '#ui/page/PageCard';
import type { ActiveAlert } from './patientRules';

export const PatientsLoadingView = () => (
  <div className="sp-loading" role="status">
    <Loader size="md" />
    Loading patient data...
  </div>
);

interface EmptyTableRowProps {
  colSpan: number;
  type?: string;
  message?: string;
}

export const EmptyTableRow = ({
  colSpan,
  type = 'patients',
  message = 'No records found',
}: EmptyTableRowProps) => (
  <Table.Tr>
    <Table.Td colSpan={colSpan}>
      <EmptyState type={type} size="small" title={message} />
    </Table.Td>
  </Table.Tr>
);

interface ActiveAlertsCardProps {
  /** The gravest of them. */
  alerts: readonly ActiveAlert[];
  /**
   * May be larger than the list, so that the heading also counts alerts that are not listed.
   * Without it the length of the list stands there.
   */
  total?: number;
  /** What districts are called. */
  names?: ReadonlyMap<string, string>;
}

/**
 * The place shown is the description, else the name found under the code, else the bare code. The
 * key is made of title, description, code and time because an alert carries no id, so two alerts
 * have to differ in one of these.
 */
export const ActiveAlertsCard = ({ alerts, total = alerts.length, names }: ActiveAlertsCardProps) => (
  <PageCard title="Active alerts" tools={<span>{total} Active</span>} flush>
    {alerts.length === 0 && <p className="sp-none">No critical patient alerts</p>}
    {alerts.map(({ color, severity, title, description, code, time, cat }) => (
      <div key={`${title} ${description} ${code} ${time}`} className="sp-alert">
        <i style={{ background: color }} />
        <b>{title}</b>
        <small>
          {severity && `${severity} · `}
          {description ?? names?.get(code) ?? code} · {time}
          {cat && ` · ${inWords(cat)}`}
        </small>
      </div>
    ))}
  </PageCard>
);

export const PatientInfoItem = ({ label, value }: { label: string; value?: ReactNode }) => (
  <div>
    <dt>{label}:</dt>
    <dd>{value || '—'}</dd>
  </div>
);

export const PatientDetailsCard = ({ title, children }: { title: string; children: ReactNode }) => (
  <PageCard title={title}>
    <dl className="sp-facts">{children}</dl>
  </PageCard>
);

/**
 * Charting 'ana' and 'kila' gives AK; one missing name leaves a single letter, and two leave the
 * question mark.
 */
export function InitialsAvatar({ firstName = '', lastName = '' }: { firstName?: string; lastName?: string }) {
  const initials = `${firstName.charAt(0)}${lastName.charAt(0)}`.toUpperCase();
  return (
    <span className="sp-initials" aria-hidden="true">
      {initials || '?'}
    </span>
  );
}
