import { createDatabase } from './proxy.ts';
import { product, sale } from './test-store.ts';
