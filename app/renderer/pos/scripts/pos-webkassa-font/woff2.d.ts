/** The build hands a font file over as base64. */
declare module '*.woff2' {
  const base64: string;
  export default base64;
}
