import { Box } from '@mantine/core';
import { useState } from 'react';
import { useLoaded } from '#ui/data/useLoaded';
import { PageHeader } from '#ui/page/PageHeader';
import { ViewTabs } from '#ui/page/ViewTabs';
import type { ScreenProps } from '#ui/shell/screen';
import { pharmacyService } from '../services/pharmacyService';
import { CompoundingBatchList } from './CompoundingBatchList';
import { CompoundingFormulaList } from './CompoundingFormulaList';
import { formulaOf } from './compoundingRules';
import './compounding.css';

const TABS = [
  { value: 'formulas', label: 'Formulas' },
  { value: 'batches', label: 'Batches' },
] as const;

/** What the pharmacy makes itself: the recipes, and each batch with its lots and its independent check. */
export function CompoundingHub({ user }: ScreenProps) {
  const [tab, setTab] = useState<(typeof TABS)[number]['value']>('formulas');
  const formulas = useLoaded({
    load: async signal => (await pharmacyService.getCompoundingFormulas(signal)).map(formulaOf),
    changes: ['compounding-formulas'],
  });
  return (
    <>
      <PageHeader title="Compounding" />
      <Box mb="md">
        <ViewTabs label="Part" value={tab} onChange={setTab} options={TABS} />
      </Box>
      {tab === 'formulas' ? (
        <CompoundingFormulaList formulas={formulas} />
      ) : (
        <CompoundingBatchList formulas={formulas} currentUserId={user.id || (user._id ?? '')} />
      )}
    </>
  );
}
