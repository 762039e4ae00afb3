#!/usr/bin/env node
import { once } from 'node:events';
import { LOCALHOST_HOST, previewServerUrl } from '../server/http/addresses.js';
import { createPreviewServer } from '../server/preview-server.js';
import { findRepoRoot } from '../server/repository/paths.js';
import { createRepositoryInfo } from '../server/repository/repositories.js';

const repoRoot = await findRepoRoot();
const repository = await createRepositoryInfo(repoRoot);
const server = createPreviewServer({ repoRoot, repository });
server.listen(4317, LOCALHOST_HOST);
await once(server, 'listening');
const { defaultFile: relativePath, id: repoId } = repository;
console.log(`Corvane running at ${previewServerUrl({ port: 4317, relativePath, repoId })}`);
console.log('Press Ctrl+C to stop.');
