import { Text } from '@mantine/core';
import { tubeOf } from '#core/clinical/testFacts';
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

/** The tubes that the tests are known to need, and those of them that the chosen one is not. */
function tubesFor(tests: readonly OrderedTest[], tube: string) {
  const needed = [...new Set(tests.map(({ code }) => tubeOf(code)?.tube ?? '').filter(Boolean))];
  const isIt = (wanted: string) => wanted.toLowerCase().split(' or ').includes(tube.toLowerCase());
  return { needed, missing: needed.filter(wanted => !isIt(wanted)) };
}

interface NeededSamplesProps {
  tests: readonly OrderedTest[];
  /** What is in the tube then. */
  taken: string;
  /** The tube itself, as the bench calls it: "plasma" of the wrong one is useless. */
  tube?: string;
}

/** Says which samples the tests need, and warns where the chosen one is none of them. */
export function NeededSamples({ tests, taken, tube = '' }: NeededSamplesProps) {
  const catalogue = useLoaded({
    load: () => labCatalogService.getAllTestsAcrossDepartments({ limit: 100 }),
  });
  const byTube = tubesFor(tests, tube);
  const kinds = samplesFor(tests, catalogue.data ?? []);
  const { needed, missing } =
    tube && byTube.needed.length > 0
      ? byTube
      : { needed: kinds, missing: kinds.filter(kind => !fits(taken, kind)) };
  if (needed.length === 0) return null;
  const isPart = missing.length < needed.length;
  return (
    <Text
      size="sm"
      mt="xs"
      fw={missing.length > 0 ? 600 : undefined}
      c={missing.length > 0 ? 'orange.8' : 'gray.7'}
    >
      {missing.length === 0
        ? // "Plasma" of the wrong tube is useless: while none is chosen, they are named too.
          `The tests need ${(byTube.needed.length > 0 ? byTube.needed : needed).join(' and ')}.`
        : isPart
          ? `The tests need ${missing.join(' and ')} too: fill another tube, with the same label, before you confirm.`
          : `Not this tube: the tests need ${missing.join(' and ')}.`}
    </Text>
  );
}
