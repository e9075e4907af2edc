declare module "libheif-js/wasm-bundle.js" {
  interface HeifImage {
    get_width(): number;
    get_height(): number;
    is_primary(): boolean;
    /** draws the picture into `target`, rotated as the file says; `done` gets null if it can't be decoded */
    display(target: ImageData, done: (drawn: ImageData | null) => void): void;
  }
  interface ImageData {
    data: Uint8ClampedArray;
    width: number;
    height: number;
  }
  const libheif: { HeifDecoder: new () => { decode(bytes: Uint8Array): HeifImage[] } };
  export default libheif;
}
