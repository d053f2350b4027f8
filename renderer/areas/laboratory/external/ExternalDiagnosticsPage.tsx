/*
 * Shows one section at a time, out of those the user may open. The chosen id is only a wish: each
 * render looks it up among the permitted sections and falls back to the first of them, or to a
 * notice when there are none. Changing tabs first asks whether the present section may be left.
 */
import { Text } from '@mantine/core';
import { useState } from 'react';
import { usePermissions } from '#core/access/accessControl';
import { mayLeave } from '#ui/dialogs/unsaved';
import { EmptyState } from '#ui/feedback/EmptyState';
import { PageHeader } from '#ui/page/PageHeader';
import { ViewTabs } from '#ui/page/ViewTabs';
import { AdminDashboardShell } from '#ui/shell/AdminDashboardShell';
import { Awaited, type ScreenProps } from '#ui/shell/screen';
import { EXTERNAL_DIAGNOSTICS_SECTIONS } from './sections';

interface ExternalDiagnosticsPageProps extends ScreenProps {
  /** The tab that opens first; "worklists" is an older name of the order tracking. */
  initialSection?: string;
}

/** Outside laboratories and imaging centres: who they are, what they offer, and what becomes of each order. */
export function ExternalDiagnosticsPage({ initialSection, ...props }: ExternalDiagnosticsPageProps) {
  const { canAccessTab } = usePermissions();
  // Filtering before the lookup means that a section named by initialSection can't open without
  // the right to it.
  const visible = EXTERNAL_DIAGNOSTICS_SECTIONS.filter(({ id }) => canAccessTab('externalDiagnostics', id));
  // The starting section is read once, at the first render; a later change of the prop doesn't
  // move the tab.
  const [chosen, setChosen] = useState(initialSection === 'worklists' ? 'tracking' : initialSection);
  // Rights may arrive after the page has opened, and take the present tab away.
  const section = visible.find(({ id }) => id === chosen) ?? visible[0];
  // The choice changes only after mayLeave agrees. On a refusal the state stays untouched, so the
  // tabs keep showing the present section.
  const choose = async (id: string) => {
    if (await mayLeave()) setChosen(id);
  };
  return (
    <AdminDashboardShell
      {...props}
      activePage="externalDiagnostics"
      breadcrumbItems={['External Diagnostics', ...(section ? [section.label] : [])]}
    >
      <PageHeader
        title="External Diagnostics"
        detail="External lab & imaging — providers, catalogs, order tracking, integration and patient identity"
      />
      {section ? (
        <>
          <div style={{ marginBottom: 16 }}>
            <ViewTabs
              label="Section"
              value={section.id}
              onChange={id => void choose(id)}
              options={visible.map(({ id, label }) => ({ value: id, label }))}
            />
          </div>
          {section.detail && (
            <Text size="sm" c="gray.7" mb="sm">
              {section.detail}
            </Text>
          )}
          <Awaited fallback={null}>
            <section.Content {...props} />
          </Awaited>
        </>
      ) : (
        <EmptyState
          title="You have no access to external diagnostics"
          description="Ask an administrator if you need it."
        />
      )}
    </AdminDashboardShell>
  );
}
