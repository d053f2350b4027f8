import { readOptions } from './lib/options.ts';
import { buildPages } from './lib/pagesBuild.ts';

export async function run(args: string[]): Promise<void> {
  const { values } = readOptions(args, ['out'], [], 'npm run build -- [--out FOLDER]');
  const start = performance.now();
  const out = values.out ?? 'app/dist';
  await buildPages({ outDir: out });
  console.log(`The pages are in ${out} (${((performance.now() - start) / 1000).toFixed(1)} s).`);
}
