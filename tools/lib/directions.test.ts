import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { wrongDirections } from './directions';

const root = mkdtempSync(join(tmpdir(), 'velto-directions-'));
afterAll(() => rmSync(root, { recursive: true }));

test('an import that leans the wrong way is found however it is written', () => {
  const files: Record<string, string> = {
    'servers/beds.ts': "import { tone } from '#areas/inpatient/shared/tones';",
    'servers/wards.ts': "import { Toast } from '../renderer/ui/feedback/Toast';",
    'servers/fine.ts':
      "import { beds } from '#areas/inpatient/services/beds';\nimport { x } from '#core/kit/a';",
    'core/kit/a.ts': "import { Toast } from '../../ui/feedback/Toast';",
    'core/kit/b.ts': "import type { Toast } from '#ui/feedback/Toast';",
    'ui/page/a.tsx': "import {\n  Wards,\n} from '#areas/inpatient/screens';",
    'areas/inpatient/Beds.tsx': "import { Chart } from '../patients/chart/Chart';",
    'areas/inpatient/services/beds.ts': "import { tone } from '../shared/tones';",
    'areas/inpatient/shared/Fine.tsx':
      "import { Row } from '#ui/page/Row';\nimport { x } from '../services/beds';",
    'areas/patients/shared/Bed.tsx':
      "const Bed = lazyDialog(() => import('#areas/inpatient/shared/BedTile'));",
    'areas/inpatient/shared/Who.tsx': "import { PatientCell } from '#areas/patients/shared/PatientCell';",
  };
  for (const [name, text] of Object.entries(files)) {
    const file = join(root, name.startsWith('servers/') ? '' : 'renderer', name);
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(file, text);
  }
  const problems = wrongDirections(join(root, 'renderer'), join(root, 'servers'));
  const found = problems.join('\n');
  expect(problems).toHaveLength(8);
  for (const name of [
    'servers/beds.ts',
    'servers/wards.ts',
    'core/kit/a.ts',
    'core/kit/b.ts',
    'ui/page/a.tsx',
    'inpatient/Beds.tsx',
    'services/beds.ts',
  ]) {
    expect(found).toContain(name);
  }
  expect(found).toContain('inpatient and patients need each other');
});
