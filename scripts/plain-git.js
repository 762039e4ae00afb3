// Git in tests and benchmarks knows nothing of the user's own settings.
import { devNull } from 'node:os';

for (const name of Object.keys(process.env)) {
  // With "GIT_RUN_" begin those of the random run.
  if (/^GIT_(?!RUN_)/.test(name)) delete process.env[name];
}
Object.assign(process.env, { GIT_CONFIG_GLOBAL: devNull, GIT_CONFIG_NOSYSTEM: '1' });
