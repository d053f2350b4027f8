// Plain JavaScript on purpose: it runs on a fresh clone, before anything is installed.
import { spawn } from 'node:child_process';
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';

const root = dirname(dirname(fileURLToPath(import.meta.url)));
const commands = ['start', 'test', 'check', 'dev', 'look', 'bench', 'build', 'longSync', 'longDay'];

const readJson = file => JSON.parse(readFileSync(join(root, file), 'utf8'));

function stop(message) {
  console.error(`\n${message}\n`);
  process.exit(1);
}

/** The packages that package.json names and node_modules lacks, or has in another version than locked. */
function outdatedPackages() {
  if (!existsSync(join(root, 'node_modules/.package-lock.json'))) return ['all'];
  const wanted = readJson('package-lock.json').packages;
  const present = readJson('node_modules/.package-lock.json').packages;
  const { dependencies, devDependencies } = readJson('package.json');
  return Object.keys({ ...dependencies, ...devDependencies }).filter(
    name => wanted[`node_modules/${name}`]?.version !== present[`node_modules/${name}`]?.version,
  );
}

function isRunning(pid) {
  try {
    process.kill(pid, 0);
    return true;
  } catch (error) {
    return error.code === 'EPERM';
  }
}

/** Two commands started together on a fresh clone must not install over each other. */
async function whileAlone(action) {
  const lock = join(root, '.local/installing');
  mkdirSync(dirname(lock), { recursive: true });
  for (let told = false; ; await wait(300)) {
    try {
      writeFileSync(lock, String(process.pid), { flag: 'wx' });
      break;
    } catch (error) {
      if (error.code !== 'EEXIST') throw error;
      const owner = Number(existsSync(lock) && readFileSync(lock, 'utf8'));
      if (owner && !isRunning(owner)) rmSync(lock, { force: true });
      else if (!told) {
        console.log('Another command is installing the packages; waiting for it.');
        told = true;
      }
    }
  }
  try {
    await action();
  } finally {
    rmSync(lock, { force: true });
  }
}

function npm(args, stdio = 'inherit') {
  return new Promise(done => {
    const child = spawn('npm', args, {
      cwd: root,
      stdio,
      shell: process.platform === 'win32',
      // npm hands its own settings down to what it starts; --json or --silent are not meant for this run.
      env: { ...process.env, npm_config_json: '', npm_config_dry_run: '' },
    });
    // Asked to end, npm would first finish its step, a minute perhaps. What it leaves is installed anew next time.
    const end = () => {
      child.kill('SIGKILL');
      process.exit(130);
    };
    process.once('SIGINT', end).once('SIGTERM', end);
    child.once('close', code => {
      process.off('SIGINT', end).off('SIGTERM', end);
      done(code === 0);
    });
  });
}

async function installPackages() {
  const missing = outdatedPackages();
  if (missing.length === 0) return;
  const fresh = missing[0] === 'all';
  console.log(
    fresh
      ? 'Installing the packages (npm ci). The first time this takes a minute or two.'
      : `Updating the packages (${missing.slice(0, 5).join(', ')}${missing.length > 5 ? ' ...' : ''}).`,
  );
  // An update in place keeps the packages of commands that are running beside this one.
  const args = fresh ? ['ci'] : ['install', '--no-save'];
  // Asked for everything at once without a network, npm would try for minutes before it says so.
  const quickly = ['--fetch-retry-mintimeout=1000', '--fetch-retry-maxtimeout=5000'];
  const isReachable = await npm(['view', 'react', 'version', ...quickly], 'ignore');
  if (!isReachable) {
    console.log('The npm registry does not answer; taking the packages that this machine has kept.');
    args.push('--offline');
  }
  const attempts = isReachable ? 3 : 1;
  for (let attempt = 1; attempt <= attempts; attempt++) {
    if (await npm([...args, '--no-fund', '--no-audit', '--loglevel=error'])) return;
    if (attempt < attempts) console.log('That did not work; trying again.');
  }
  stop(
    'The packages could not be installed. Check that this machine reaches the npm registry\n' +
      '(npm ping; behind a proxy: npm config set proxy ADDRESS), then run the command again.',
  );
}

const name = process.argv[2];
if (!commands.includes(name)) {
  const { scripts } = readJson('package.json');
  stop(
    `Commands: ${Object.keys(scripts)
      .map(each => `npm run ${each}`)
      .join(', ')}`,
  );
}

const [major, minor] = process.versions.node.split('.').map(Number);
if (major < 20 || (major === 20 && minor < 19)) {
  stop(`Velto needs Node.js 20.19 or newer; this is ${process.versions.node}. See https://nodejs.org`);
}

// Told to end, npm ends its shell and not what that one runs: without them this command ends by itself.
const parent = process.ppid;
const watch = setInterval(() => {
  if (!process.env.npm_lifecycle_event || process.ppid === parent) return;
  clearInterval(watch);
  process.kill(process.pid, 'SIGTERM');
}, 1000);

if (outdatedPackages().length > 0) await whileAlone(installPackages);

process.chdir(root);
const { runnerImport } = await import('vite');
await runnerImport(join(root, 'tools/main.ts'), {
  root,
  configFile: false,
  logLevel: 'warn',
  resolve: { tsconfigPaths: true },
});
// What a command leaves open, such as a kept connection, is no reason to wait.
process.exit();
