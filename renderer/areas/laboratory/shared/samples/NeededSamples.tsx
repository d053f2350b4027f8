import { Text } from '@mantine/core';
import { asText, idOf } from '#core/kit/answers';
import { useLoaded } from '#ui/data/useLoaded';
import { type CatalogTest, labCatalogService } from '../../services/labCatalogService';
import type { OrderedTest } from '../../services/labOrder';

/** What the ordered tests are done in, as far as the laboratory's catalogue says it. */
export function samplesFor(
  tests: readonly Pick<OrderedTest, '_id' | 'code'>[],
  catalogue: readonly CatalogTest[],
): string[] {
  const kinds = new Map<string, string>();
  for (const { labTest } of catalogue) {
    const kind = asText(labTest?.sampleType).toLowerCase();
    if (!kind) continue;
    kinds.set(asText(labTest?.testCode).toUpperCase(), kind);
    kinds.set(idOf(labTest), kind);
  }
  const found = tests
    .map(({ _id, code }) => (_id && kinds.get(_id)) || kinds.get(code.toUpperCase()))
    .filter(kind => kind !== undefined);
  return [...new Set(found)];
}

// Blood in a plain tube becomes serum; what was in a tube with EDTA gives a false, critical potassium.
const fits = (taken: string, needed: string) => {
  const sample = taken.toLowerCase();
  return sample.includes(needed) || (sample === 'blood' && ['serum', 'plasma'].includes(needed));
};

/** Says which samples the tests need, and warns where the chosen one is none of them. */
export function NeededSamples({ tests, taken }: { tests: readonly OrderedTest[]; taken: string }) {
  const catalogue = useLoaded({
    load: () => labCatalogService.getAllTestsAcrossDepartments({ limit: 100 }),
  });
  const needed = samplesFor(tests, catalogue.data ?? []);
  if (needed.length === 0) return null;
  const missing = needed.filter(kind => !fits(taken, kind));
  const isPart = missing.length < needed.length;
  return (
    <Text
      size="sm"
      mt="xs"
      fw={missing.length > 0 ? 600 : undefined}
      c={missing.length > 0 ? 'orange.8' : 'gray.7'}
    >
      {missing.length === 0
        ? `The tests need ${needed.join(' and ')}.`
        : isPart
          ? `The tests need ${missing.join(' and ')} too: take another tube for it.`
          : `Not this tube: the tests need ${missing.join(' and ')}.`}
    </Text>
  );
}
