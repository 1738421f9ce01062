/** All operations of the local database, joined from the files by subject. */
export const operations = {};
