/** The build turns an imported font file into a base64 string. */
declare module '*.woff2' {
  const base64: string;
  export default base64;
}
